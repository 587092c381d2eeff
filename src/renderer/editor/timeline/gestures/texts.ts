import { timeFormat } from "../../project/playback/preferences"
import { formatTime } from "../../ui/times/time-format"
import type { Timeline } from "../timeline"

export function timeText({ project }: Timeline, time: number): string {
  return formatTime(Math.max(0, time), timeFormat(), project.fps())
}

/** "+00:00:01:05", in whole frames. */
export function offsetText(timeline: Timeline, seconds: number): string {
  const fps = timeline.project.fps()
  const frames = Math.round(seconds * fps)
  return `${frames < 0 ? "-" : "+"}${timeText(timeline, Math.abs(frames) / fps)}`
}

/*
 * Words times and offsets in the preferred time format, at the picture's frame rate.
 */
import type { Picture } from "../../project/picture/picture"
import { timeFormat } from "../../project/playback/preferences"
import { formatTime } from "../../ui/times/time-format"

export function timeText(picture: Picture, time: number): string {
  return formatTime(Math.max(0, time), timeFormat(), picture.fps())
}

/** "+00:00:01:05", in whole frames. */
export function offsetText(picture: Picture, seconds: number): string {
  const fps = picture.fps()
  // Rounded before the sign is chosen: at 25 fps, -0.01 s comes to no frames and gets "+".
  const frames = Math.round(seconds * fps)
  return `${frames < 0 ? "-" : "+"}${timeText(picture, Math.abs(frames) / fps)}`
}

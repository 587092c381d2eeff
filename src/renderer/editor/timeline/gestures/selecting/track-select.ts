import type { Timeline } from "../../timeline"

/** Selects all clips that end after a time, or that start before it. */
export function selectTrack(timeline: Timeline, time: number, isForward: boolean, lane?: string): void {
  const { clips } = timeline.lanes.model()
  const taken = clips.filter(
    ({ locked, lanes, start, end }) =>
      !locked && (lane === undefined || lanes.includes(lane)) && (isForward ? end > time : start < time),
  )
  timeline.project.selection.set(taken.map(({ source }) => source))
}

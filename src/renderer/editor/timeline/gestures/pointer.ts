import type { Timeline } from "../timeline"

/** Cmd on a Mac, Ctrl elsewhere: either key counts. */
export const hasMod = ({ metaKey, ctrlKey }: MouseEvent) => metaKey || ctrlKey

/** Where the pointer is on the lanes, in pixels from their left edge. */
export const laneX = ({ refs }: Timeline, { clientX }: Pick<MouseEvent, "clientX">) =>
  clientX - (refs.lanes?.getBoundingClientRect().left ?? 0)

/** The second under the pointer. */
export const pointerTime = (timeline: Timeline, event: Pick<MouseEvent, "clientX">) =>
  timeline.viewport.timeAt(laneX(timeline, event))

/** How far the pointer has gone from a press. */
export const travel = (press: MouseEvent, { clientX, clientY }: MouseEvent) =>
  Math.hypot(clientX - press.clientX, clientY - press.clientY)

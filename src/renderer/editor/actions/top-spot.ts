import type { Range } from "../cuts/clips/timed"
import { type Spot, stackSpot } from "../lanes/landing/paint-order"
import { underCaptions } from "../lanes/landing/paste-lanes"
import type { TimelineLink } from "../project/view/timeline-link"

/** Where something new goes in the picture of the scene on show: over all that it meets, but not over captions. */
export const topSpot = (timeline: TimelineLink, span: Range): Spot => laneSpot(timeline, Infinity, span)

/** Where it goes so that it can lie on that lane: under what lies higher. */
export function laneSpot(timeline: TimelineLink, lane: number, span: Range): Spot {
  const tracks = timeline.view()?.tracks()
  return tracks ? underCaptions(stackSpot(tracks.stacks.video, lane, span), tracks) : {}
}

import type { Range } from "../cuts/clips/timed"
import { type Spot, stackSpot } from "../lanes/landing/paint-order"
import { underCaptions } from "../lanes/landing/paste-lanes"
import type { EditorProject } from "../project/editor-project"

/** Where something new goes in the picture of the scene on show: over all but the captions, which it would hide. */
export function topSpot({ timeline }: Pick<EditorProject, "timeline">): Spot {
  const tracks = timeline()?.tracks()
  return tracks ? underCaptions({}, tracks) : {}
}

/** Where it goes so that it can lie on that lane: under what lies higher. */
export function laneSpot({ timeline }: Pick<EditorProject, "timeline">, lane: number, span: Range): Spot {
  const tracks = timeline()?.tracks()
  return tracks ? underCaptions(stackSpot(tracks.stacks.video, lane, span), tracks) : {}
}

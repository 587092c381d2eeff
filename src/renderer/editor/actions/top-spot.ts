import type { Spot } from "../lanes/landing/paint-order"
import { underCaptions } from "../lanes/landing/paste-lanes"
import type { EditorProject } from "../project/editor-project"

/** Where something new goes in the picture of the scene on show: over all but the captions, which it would hide. */
export function topSpot({ timeline }: Pick<EditorProject, "timeline">): Spot {
  const tracks = timeline()?.tracks()
  return tracks ? underCaptions({}, tracks) : {}
}

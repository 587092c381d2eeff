import { cutParts, isCut, type SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import type { Picture } from "../../project/picture/picture"

/** Where an element starts or ends on its parent's clock when no prop says so. */
export function placed(node: SceneNode, edge: "start" | "end", picture: Picture) {
  const shown = isCut(node) ? cutParts(node).at(edge === "start" ? 0 : -1) : node
  const span = shown && picture.spans()?.get(shown)
  // Where a clip ends is only a guess until its file has been read.
  if (!span || (edge === "end" && span.pending) || !Number.isFinite(span[edge])) return undefined
  return round(span[edge])
}

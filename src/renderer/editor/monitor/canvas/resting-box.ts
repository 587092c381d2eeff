// Where an element stands without what it comes in with. On its first frame that can have left nothing of it to see, or to
// take hold of.

import { boxMatrix, boxOf, type Matrix } from "../../../../runtime/draw/box"
import { newCanvas } from "../../../../runtime/draw/canvas"
import { times } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { layoutElement } from "../../../../runtime/text/element"
import { EDGE } from "../../../../shared/time"
import type { EditorProject } from "../../project/editor-project"
import { type DrawnBox, shortestSide } from "./drawn"

const BOXED: ReadonlySet<string> = new Set(["text", "rect", "video", "image", "lottie", "html", "surface"])

/** Less than this, in pixels of the monitor, can't be taken hold of by its edges. */
const SMALLEST = 12

/** The element's box at rest, while it plays and what is drawn of it is too small. `groundOf` gives the space that its place counts in. */
export function restingBox(
  { edits, picture, playhead }: EditorProject,
  node: SceneNode,
  groundOf: () => Matrix | undefined,
  drawn: DrawnBox | undefined,
): DrawnBox | undefined {
  if (!BOXED.has(node.tag) || node.props.hidden || (drawn && shortestSide(drawn) >= SMALLEST)) return undefined
  const [start, end] = picture.playedSpan(node) ?? [0, 0]
  const now = playhead.time()
  if (now < start - EDGE || now >= end - EDGE) return undefined
  const ground = groundOf()
  if (!ground) return undefined
  const props = edits.liveProps(node)
  const isText = node.tag === "text"
  const words = isText ? layoutElement(newCanvas(1, 1), node, props, picture.localTime(node)) : undefined
  const box = boxOf(node, props, words)
  // Keyframes can begin at nothing, too.
  const [scaleX, scaleY] = [box.scaleX, box.scaleY].map((scale) => (Math.abs(scale) < 0.001 ? 1 : scale))
  const matrix = times(ground, boxMatrix({ ...box, scaleX: scaleX!, scaleY: scaleY! }))
  return { node, matrix, width: box.width, height: box.height }
}

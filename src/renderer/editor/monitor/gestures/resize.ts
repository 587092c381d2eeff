import { boxOf } from "../../../../runtime/draw/box"
import { newCanvas } from "../../../../runtime/draw/canvas"
import { inverse, mapPoint, STILL, times } from "../../../../runtime/draw/matrix"
import { numberOr } from "../../../../runtime/prop-numbers"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { layoutElement } from "../../../../runtime/text/element"
import { shownPlace } from "../../actions/selection/shown-place"
import type { EditorProject } from "../../project/editor-project"
import type { DrawnBox } from "../canvas/drawn"
import type { ProgramMonitor } from "../canvas/program-monitor"
import { changeEdits, written } from "./changes"
import type { Drag } from "./drag"
import type { Handle } from "./handles"
import { Holders } from "./holders"
import { type Held, type HeldWords, keepsShape, resized } from "./resizing"
import { snapLines, snapPoint } from "./snapping"

/** Pulls one handle of an element's box, or of the scene's frame. */
export function startResize(monitor: ProgramMonitor, box: DrawnBox, handle: Handle): Drag {
  const { project } = monitor
  const { node, matrix, width, height } = box
  const holders = new Holders(monitor, [node])
  const [toParent, toBox] = [inverse(monitor.groundOf(node) ?? STILL) ?? STILL, inverse(matrix) ?? STILL]
  const props = project.edits.liveProps(node)
  const start = shownPlace(project, node)
  const fontSize = numberOr(props.fontSize, 16)
  const text = node.tag === "text" ? heldWords(project, node, fontSize) : undefined
  const held: Held = { ...start, width, height, own: times(toParent, matrix), text }
  // Captions stand elsewhere as soon as a part of their box is written, so all of it is.
  const before = node.tag === "captions" ? {} : { ...start, width, height, fontSize }
  const lines = isUpright(box) ? snapLines(monitor.drawn(), [node]) : undefined
  const gesture = project.edits.begin()

  return {
    move(to) {
      const pointer = lines && !to.mod ? snapPoint(to, lines) : to
      const pull = { handle, isCentred: to.alt, isProportional: keepsShape(node, handle, to.shift) }
      // The view follows a frame that changes; the drag goes by how it was seen at the press.
      const { x, y, ...size } = resized(held, pull, mapPoint(toBox, pointer))
      holders.show(gesture, changeEdits(project.edits, node, before, { ...size, ...written(start, { x, y }) }))
    },
    drop: (hasMoved) => (hasMoved ? void gesture.commit("Resize") : gesture.cancel()),
    cancel: gesture.cancel,
  }
}

function heldWords({ edits, picture }: EditorProject, node: SceneNode, fontSize: number): HeldWords {
  const [props, local, ctx] = [edits.liveProps(node), picture.localTime(node), newCanvas(1, 1)]
  const boxWith = (next: Props) => {
    const changed = { ...props, ...next }
    return boxOf(node, changed, layoutElement(ctx, node, changed, local))
  }
  const before = boxWith({})
  return {
    fontSize,
    isBoxed: typeof props.width === "number",
    growth(next) {
      const { width, height } = boxWith({ ...next })
      return [width / before.width, height / before.height]
    },
  }
}

/** Lines run across and down, so only what stands straight can lie along them. */
function isUpright({ matrix: [a, b, c, d] }: DrawnBox): boolean {
  return Math.abs(b) + Math.abs(c) < 1e-4 * (Math.abs(a) + Math.abs(d))
}

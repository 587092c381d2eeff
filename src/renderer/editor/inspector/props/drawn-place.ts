import { captionBox } from "../../../../runtime/captions/presets"
import { boxOf, type Rect } from "../../../../runtime/draw/box"
import { newCanvas } from "../../../../runtime/draw/canvas"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { type SceneNode, sceneOf } from "../../../../runtime/scene/node"
import { measureText } from "../../../../runtime/text/element"

let measuring: CanvasRenderingContext2D | undefined

/**
 * Where an element is drawn, and how large, when no prop says so: what isn't written can only be animated from there.
 */
export function drawnPlace(node: SceneNode): Rect {
  const { tag, props } = node
  const scene = sceneOf(node)
  if (tag === "captions" && scene) {
    const { width, height } = frameSize(scene)
    return captionBox(props, width, height)
  }
  const { width, height } = boxOf(node, props, tag === "text" ? textSize(node) : undefined)
  return { x: 0, y: 0, width, height }
}

function textSize(node: SceneNode) {
  measuring ??= newCanvas(1, 1)
  return measureText(measuring, node)
}

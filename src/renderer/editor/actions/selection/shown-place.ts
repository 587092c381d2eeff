import { captionBox } from "../../../../runtime/captions/presets"
import type { Point } from "../../../../runtime/draw/matrix"
import { numberOr } from "../../../../runtime/prop-numbers"
import { frameSize } from "../../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { EditorProject } from "../../project/editor-project"

/** Where an element shows now. Captions have a place of their preset until they are moved. */
export function shownPlace({ edits, picture }: EditorProject, node: SceneNode): Point {
  const props = edits.liveProps(node)
  if (node.tag === "captions") {
    const { width, height } = frameSize(picture.sceneOf(node) ?? { props: {} })
    const { x, y } = captionBox(props, width, height)
    return { x, y }
  }
  return { x: numberOr(props.x, 0), y: numberOr(props.y, 0) }
}

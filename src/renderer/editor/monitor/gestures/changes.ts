// What a drag reads of an element at its start, and writes of it.

import { captionBox } from "../../../../runtime/captions/presets"
import type { Point } from "../../../../runtime/draw/matrix"
import { numberOr } from "../../../../runtime/prop-numbers"
import { frameSize } from "../../../../runtime/scene/frame-size"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"

/** Where an element shows now. Captions have a place of their preset until they are moved. */
export function shownPlace(project: EditorProject, node: SceneNode): Point {
  const props = project.liveProps(node)
  if (node.tag === "captions") {
    const { width, height } = frameSize(project.sceneOf(node) ?? { props: {} })
    const { x, y } = captionBox(props, width, height)
    return { x, y }
  }
  return { x: numberOr(props.x, 0), y: numberOr(props.y, 0) }
}

/** The edits for what has become different: a number that comes out as it was isn't written. */
export function changeEdits(project: EditorProject, node: SceneNode, before: object, now: Props): Edit[] {
  const props = Object.fromEntries(Object.entries(now).filter(([name, value]) => value !== (before as Props)[name]))
  if (Object.keys(props).length === 0 || node.source === undefined) return []
  return node.tag === "scene" ? [{ kind: "set", source: node.source, props }] : project.propEdits(node, props)
}

/** A place as a person writes it, in whole numbers. One that has not moved stays as it was written. */
export function written(start: Point, { x, y }: Point): Point {
  const whole = (from: number, to: number) => (Math.abs(to - from) < 1e-6 ? from : Math.round(to))
  return { x: whole(start.x, x), y: whole(start.y, y) }
}

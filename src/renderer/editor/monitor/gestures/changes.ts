// What a drag reads of an element at its start, and writes of it.

import type { Point } from "../../../../runtime/draw/matrix"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import type { SourceEdits } from "../../project/edits/source-edits"

/** The edits for what has become different: a number that comes out as it was isn't written. */
export function changeEdits(edits: SourceEdits, node: SceneNode, before: object, now: Props): Edit[] {
  const props = Object.fromEntries(Object.entries(now).filter(([name, value]) => value !== (before as Props)[name]))
  if (Object.keys(props).length === 0 || node.source === undefined) return []
  return node.tag === "scene" ? [{ kind: "set", source: node.source, props }] : edits.propEdits(node, props)
}

/** A place as a person writes it, in whole numbers. One that has not moved stays as it was written. */
export function written(start: Point, { x, y }: Point): Point {
  const whole = (from: number, to: number) => (Math.abs(to - from) < 1e-6 ? from : Math.round(to))
  return { x: whole(start.x, x), y: whole(start.y, y) }
}

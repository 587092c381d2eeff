import type { Point } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import { shownPlace } from "./shown-place"

/** Moves each element so far from where it shows now, in pixels of its scene. */
export async function moveInPicture(
  project: EditorProject,
  ways: ReadonlyMap<SceneNode, Point>,
  label: string,
  coalesce?: string,
): Promise<void> {
  const canvas = project.canvas()
  const edits = Array.from(ways, ([node, way]) => placeEdits(project, node, canvas?.wayIn(node, way) ?? way))
  const gesture = project.edits.begin()
  const show = canvas?.steadied(gesture, [...ways.keys()]) ?? gesture.change
  show(edits.flat())
  await gesture.commit(label, coalesce)
}

function placeEdits(project: EditorProject, node: SceneNode, way: Point): Edit[] {
  const { x, y } = shownPlace(project, node)
  const place = { x: wholeStep(x, way.x), y: wholeStep(y, way.y) }
  const props = { ...(place.x !== x && { x: place.x }), ...(place.y !== y && { y: place.y }) }
  return Object.keys(props).length > 0 ? project.edits.propEdits(node, props) : []
}

/** Places are whole numbers. A half stays nearer to where it was, so that a step back undoes a step. */
const wholeStep = (from: number, by: number) =>
  Math.abs(by) < CLOSE ? from : Math.round(from + by - Math.sign(by) * CLOSE)
const CLOSE = 1e-6

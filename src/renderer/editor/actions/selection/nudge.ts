import type { SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import { counted } from "../../elements/counted"
import type { EditorProject } from "../../project/editor-project"
import { selectedElements, unlocked } from "./selected"
import { shownPlace } from "./shown-place"

/** Moves the selected elements in the picture, in its pixels. Presses that follow each other make one step. */
export async function nudge(project: EditorProject, dx: number, dy: number): Promise<void> {
  const seen = selectedElements(project).filter(({ tag }) => tag !== "audio")
  const nodes = unlocked(project, seen)
  const edits = nodes.flatMap((node) => movedBy(project, node, { dx, dy }))
  const coalesce = `nudge:${nodes.map(({ source }) => source).join()}`
  await project.edit(edits, coalesce, `Nudge ${counted(nodes.length, "element")}`)
}

/** Puts an element so far beside where it shows now, on whole pixels. */
export function movedBy(project: EditorProject, node: SceneNode, { dx, dy }: { dx: number; dy: number }): Edit[] {
  const { x, y } = shownPlace(project, node)
  const moved = Object.entries({ x: Math.round(x + dx), y: Math.round(y + dy) })
  const props = Object.fromEntries(moved.filter(([axis, to]) => to !== (axis === "x" ? x : y)))
  return Object.keys(props).length > 0 ? project.propEdits(node, props) : []
}

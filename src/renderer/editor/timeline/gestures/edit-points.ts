import type { EditPoint } from "../../cuts/trim/edit-points"
import type { EditorProject } from "../../project/editor-project"

/** Picks one end of a clip for trims from the keyboard, in place of the others or beside them. */
export function selectPoint(project: EditorProject, point: EditPoint, isAdded: boolean): void {
  const others = project.editPoints().filter(({ source, edge }) => source !== point.source || edge !== point.edge)
  project.setGap(null)
  project.setEditPoints(isAdded ? [...others, point] : [point])
}

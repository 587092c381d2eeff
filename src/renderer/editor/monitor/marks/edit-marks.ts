import { round } from "../../../../shared/numbers"
import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import { type Marks, workAreaOf } from "./marks"

/** The edit that makes these the marks of the scene on show. */
export function marksEdit({ scene, duration }: EditorProject, marks: Marks): SetEdit[] {
  const source = scene()?.source
  const workarea = workAreaOf(marks, duration())?.map((time) => round(time))
  return source === undefined ? [] : [{ kind: "set", source, props: { workarea } }]
}

export const setProgramMarks = (project: EditorProject, marks: Marks, label: string) =>
  project.edit(marksEdit(project, marks), undefined, label)

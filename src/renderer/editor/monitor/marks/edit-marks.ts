/*
 * Turns a monitor's marks into a write of the shown scene's work area, through the project's edits
 * and under the label given.
 */
import { round } from "../../../../shared/numbers"
import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import { type Marks, workAreaOf } from "./marks"

/** The edit that makes these the marks of the scene on show. */
export function marksEdit(picture: Picture, marks: Marks): SetEdit[] {
  const source = picture.scene()?.source
  const workarea = workAreaOf(marks, picture.duration())?.map((time) => round(time))
  // Marks around the whole scene still give one edit, whose work area is undefined; only a missing
  // scene gives none.
  return source === undefined ? [] : [{ kind: "set", source, props: { workarea } }]
}

export const setProgramMarks = ({ edits, picture }: EditorProject, marks: Marks, label: string) =>
  edits.write(marksEdit(picture, marks), undefined, label)

/*
 * Passes a plan's edits to the project under one label and shows the user its error or note.
 */
import type { EditResult } from "../../../../shared/source/edits"
import type { Plan } from "../../cuts/plan/plan"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"

/** Writes what a drag has come to as one step. */
export async function writePlan(project: EditorProject, plan: Plan, label: string): Promise<EditResult | undefined> {
  // An error stops the plan before any edit is made.
  if (plan.error) {
    notify(plan.error, "error")
    return undefined
  }
  const result = await project.edit(plan.edits, undefined, label)
  // The note waits for a result.
  if (result && plan.note) notify(plan.note)
  return result
}

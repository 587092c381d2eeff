import type { EditResult } from "../../../shared/source/edits"
import type { EditorEdit } from "../cuts/part-edits"
import type { Cut, Plan } from "../cuts/plan/plan"
import { cutEdits, elementsToCopy } from "../cuts/time/cut-edits"
import type { EditorProject } from "../project/editor-project"
import { notify } from "../ui/toast"
import { sourceTexts } from "./source-text"

/**
 * Writes what a planner of the timeline answers as one step of history, with the clips that it cuts in two, or says why
 * it can't be. Gives nothing when nothing was written.
 */
export async function writeCuts(
  project: EditorProject,
  plan: Plan,
  label: string,
  more: readonly EditorEdit[] = [],
  coalesce?: string,
): Promise<EditResult | undefined> {
  if (plan.error !== undefined) {
    notify(plan.error, "error")
    return undefined
  }
  const cuts = await editsOf(project, plan.cuts ?? [])
  if (!cuts) return undefined
  const result = await project.edit([...cuts, ...plan.edits, ...more], coalesce, label)
  if (result && plan.note) notify(plan.note)
  return result
}

async function editsOf(project: EditorProject, cuts: readonly Cut[]): Promise<EditorEdit[] | undefined> {
  const elements = elementsToCopy(cuts, project.node)
  const copied = await sourceTexts(project, elements)
  // What has no text was named already.
  if (copied.length < elements.length) return undefined
  const texts = new Map(copied.map(({ node, jsx }) => [node.source, jsx]))
  const { edits, copies, error } = cutEdits(cuts, {
    node: project.node,
    span: (node) => project.spans()?.get(node),
    text: (address) => texts.get(address),
  })
  if (error !== undefined) {
    notify(error, "error")
    return undefined
  }
  for (const { of, source } of copies) if (source !== undefined) project.holdLanes(of, source)
  return edits
}

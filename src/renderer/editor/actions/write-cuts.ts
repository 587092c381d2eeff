import { partAddress } from "../../../shared/source/address"
import type { EditResult } from "../../../shared/source/edits"
import type { EditorEdit } from "../cuts/part-edits"
import type { Cut, Plan } from "../cuts/plan/plan"
import { cutEdits, elementsToCopy } from "../cuts/time/cut-edits"
import type { EditorProject } from "../project/editor-project"
import { notify } from "../ui/toast"
import type { Copied } from "./clipboard/copies"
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
  const result = await project.edits.write([...cuts.edits, ...plan.edits, ...more], coalesce, label)
  const notes = [(result && plan.note) ?? [], cuts.note ?? []].flat()
  if (notes.length > 0) notify(notes.join(" "))
  return result
}

/**
 * Whether one of several drawings of a clip can become two: as two uses of its component, which draws nothing else and has
 * nothing in it that goes by the clip's time.
 */
function isCuttable({ node, jsx }: Copied): boolean {
  const isTimed = node.children.some(({ tag }) => tag === "animation" || tag === "keyframeTrack")
  return /^<[A-Z]/.test(jsx) && !isTimed && node.nodeChildren().length === 0
}

const STAYS_WHOLE =
  "A component draws a clip there that it draws elsewhere, too. It can't be cut in two, and stayed as it was."

async function editsOf(
  project: EditorProject,
  cuts: readonly Cut[],
): Promise<{ edits: EditorEdit[]; note?: string } | undefined> {
  const elements = elementsToCopy(cuts, project.picture.node)
  const copied = await sourceTexts(project, elements)
  // What has no text was named already.
  if (copied.length < elements.length) return undefined
  const texts = new Map(copied.map(({ node, jsx }) => [node.source, jsx]))
  const drawn = new Set(copied.flatMap((each) => (each.isDrawn && !isCuttable(each) ? each.node.source! : [])))
  // With nowhere for its second half to go, the rest of the clip would be lost.
  const isWhole = ({ clip: { source } }: Cut) => source !== undefined && drawn.has(partAddress(source)?.clip ?? source)
  const { edits, copies, error } = cutEdits(
    cuts.filter((cut) => !isWhole(cut)),
    {
      node: project.picture.node,
      span: (node) => project.picture.spans()?.get(node),
      text: (address) => texts.get(address),
      kept: (address) => copied.find(({ node }) => node.source === address)?.kept,
    },
  )
  if (error !== undefined) {
    notify(error, "error")
    return undefined
  }
  for (const { of, source } of copies) if (source !== undefined) project.timeline.lanes.hold(of, source)
  return { edits, note: cuts.some(isWhole) ? STAYS_WHOLE : undefined }
}

import { landed } from "../../../../shared/source/address"
import { countedClips } from "../../elements/counted"
import type { EditorProject } from "../../project/editor-project"
import { selectedElements } from "../selection/selected"
import { sourceTexts } from "../source-text"
import { planDuplicate } from "./copies"

/** Copies the selected elements, each right after itself, and selects the copies. */
export async function duplicate(project: EditorProject): Promise<void> {
  // A track never holds two keyframes at one time.
  const placed = selectedElements(project.selection).filter(({ tag, parent }) => tag !== "keyframe" && parent?.source)
  const copied = await sourceTexts(project, placed)
  const label = `Duplicate ${countedClips(copied.map(({ node }) => node))}`
  const result = await project.edits.write(planDuplicate(copied), undefined, label)
  if (!result) return
  project.selection.set(landed(result))
  void project.timeline.view()?.showSelected()
}

import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import type { Selection } from "../../project/selection/selection"
import { selectedLayers, unlocked } from "./selected"

/** Hides the selected elements, or shows them when all are hidden. */
export async function toggleHidden(project: EditorProject): Promise<void> {
  const nodes = unlocked(project.timeline, selectedLayers(project.selection))
  const isHiding = nodes.some(({ props }) => !props.hidden)
  const edits = nodes.map(({ source, keyed }): SetEdit => {
    return { kind: "set", source: source!, props: { hidden: isHiding || undefined }, keyed }
  })
  await project.edits.write(edits, undefined, isHiding ? "Hide" : "Show")
}

/** Whether one of them is to be seen. */
export function isShownSelected(selection: Selection): boolean {
  const nodes = selectedLayers(selection)
  return nodes.length === 0 || nodes.some(({ props }) => !props.hidden)
}

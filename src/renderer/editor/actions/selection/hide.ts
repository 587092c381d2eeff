import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import { selectedLayers, unlocked } from "./selected"

/** Hides the selected elements, or shows them when all are hidden. */
export async function toggleHidden(project: EditorProject): Promise<void> {
  const nodes = unlocked(project.timeline, selectedLayers(project))
  const isHiding = nodes.some(({ props }) => !props.hidden)
  const edits = nodes.map(({ source, keyed }): SetEdit => {
    return { kind: "set", source: source!, props: { hidden: isHiding || undefined }, keyed }
  })
  await project.edits.write(edits, undefined, isHiding ? "Hide" : "Show")
}

/** Whether one of them is to be seen. */
export function isShownSelected(project: EditorProject): boolean {
  const nodes = selectedLayers(project)
  return nodes.length === 0 || nodes.some(({ props }) => !props.hidden)
}

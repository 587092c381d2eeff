import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import type { Selection } from "../../project/selection/selection"
import { selectedLayers, unlocked } from "./selected"

/** Hides the selected elements, or shows them when all are hidden. */
export async function toggleHidden({ selection, timeline, edits }: EditorProject): Promise<void> {
  const nodes = unlocked(timeline, selectedLayers(selection))
  const isHiding = nodes.some(({ props }) => !props.hidden)
  const changes = nodes.map(({ source, keyed }): SetEdit => {
    return { kind: "set", source: source!, props: { hidden: isHiding || undefined }, keyed }
  })
  await edits.write(changes, undefined, isHiding ? "Hide" : "Show")
}

/** Whether one of them is to be seen. */
export function isShownSelected(selection: Selection): boolean {
  const nodes = selectedLayers(selection)
  return nodes.length === 0 || nodes.some(({ props }) => !props.hidden)
}

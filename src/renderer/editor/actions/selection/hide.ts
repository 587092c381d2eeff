import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"
import { selectedElements, unlocked } from "./selected"

/** Hides the selected elements, or shows them when all are hidden. */
export async function toggleHidden(project: EditorProject): Promise<void> {
  const seen = selectedElements(project).filter(({ tag }) => tag !== "scene")
  const nodes = unlocked(project, seen)
  const isHiding = nodes.some(({ props }) => !props.hidden)
  const edits = nodes.map(({ source, keyed }): SetEdit => {
    return { kind: "set", source: source!, props: { hidden: isHiding || undefined }, keyed }
  })
  await project.edit(edits, undefined, isHiding ? "Hide" : "Show")
}

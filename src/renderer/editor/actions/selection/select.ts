// Selects by what is there already.

import type { EditorProject } from "../../project/editor-project"
import { pickedOf } from "../cutting/picked"

/**
 * Takes the direct children of the scene, not what lies deeper. Without a scene the selection
 * stays as it was.
 */
export function selectAll({ picture, selection }: EditorProject): void {
  const shown = picture
    .scene()
    ?.nodeChildren()
    .filter(({ props }) => !props.hidden)
  if (shown) selection.set(shown.map(({ source }) => source))
}

export function selectParents({ selection }: EditorProject): void {
  // The climb ends below the stage, and a parent without a source is passed over. If nothing
  // remains, the current selection is kept instead of being emptied.
  const parents = selection
    .nodes()
    .flatMap(({ parent }) => (parent && parent.tag !== "stage" ? (parent.source ?? []) : []))
  if (parents.length > 0) selection.set(parents)
}

export function selectChildren({ selection }: EditorProject): void {
  const children = selection.nodes().flatMap((node) => node.nodeChildren().map(({ source }) => source))
  if (children.length > 0) selection.set(children)
}

/** Goes to where the selection starts, or to where it ends. */
export function jumpToSelection({ selection, picture, playback }: EditorProject, edge: "start" | "end"): void {
  const spans = selection.nodes().flatMap((node) => {
    const span = picture.sceneSpan(node)
    return span ? [span] : []
  })
  // Without spans, `Math.min` and `Math.max` would give infinite times. For spans 2 to 5 and 4 to
  // 9, the start is 2 and the end is 9.
  if (spans.length === 0) return
  playback.setTime(
    edge === "start" ? Math.min(...spans.map(([start]) => start)) : Math.max(...spans.map(([, end]) => end)),
  )
}

/** Goes back to an empty hand: nothing is selected, picked or held. */
export function letGo(project: EditorProject): void {
  // Picked edit points and gaps are held apart from the selection, so clearing the selection alone
  // would leave them.
  const { setEditPoints, setGap } = pickedOf(project)
  project.selection.select(null)
  project.tools.setTool("move")
  setEditPoints([])
  setGap(null)
}

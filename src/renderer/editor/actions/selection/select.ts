// Selects by what is there already.

import type { EditorProject } from "../../project/editor-project"
import { pickedOf } from "../cutting/picked"

export function selectAll({ scene, setSelection }: EditorProject): void {
  const shown = scene()
    ?.nodeChildren()
    .filter(({ props }) => !props.hidden)
  if (shown) setSelection(shown.map(({ source }) => source))
}

export function selectParents({ selectedNodes, setSelection }: EditorProject): void {
  const parents = selectedNodes().flatMap(({ parent }) =>
    parent && parent.tag !== "stage" ? (parent.source ?? []) : [],
  )
  if (parents.length > 0) setSelection(parents)
}

export function selectChildren({ selectedNodes, setSelection }: EditorProject): void {
  const children = selectedNodes().flatMap((node) => node.nodeChildren().map(({ source }) => source))
  if (children.length > 0) setSelection(children)
}

/** Goes to where the selection starts, or to where it ends. */
export function jumpToSelection({ selectedNodes, sceneSpan, setTime }: EditorProject, edge: "start" | "end"): void {
  const spans = selectedNodes().flatMap((node) => {
    const span = sceneSpan(node)
    return span ? [span] : []
  })
  if (spans.length === 0) return
  setTime(edge === "start" ? Math.min(...spans.map(([start]) => start)) : Math.max(...spans.map(([, end]) => end)))
}

/** Goes back to an empty hand: nothing is selected, picked or held. */
export function letGo(project: EditorProject): void {
  const { setEditPoints, setGap } = pickedOf(project)
  project.select(null)
  project.setTool("move")
  setEditPoints([])
  setGap(null)
}

import { onMount } from "solid-js"
import type { EditorProject } from "../project/editor-project"
import { Inspector } from "./inspector"

/** Properties of a title, as wide as people have them. */
export function inspector(project: EditorProject) {
  onMount(() => project.selection.select("index.tsx:title"))
  return (
    <div style={{ width: "360px", height: "900px", display: "flex", background: "var(--panel)" }}>
      <Inspector project={project} />
    </div>
  )
}

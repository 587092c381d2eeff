/*
 * Renders ColorPanel in a box of fixed width. Once mounted, it selects a clip by its source id,
 * without which the panel would have no grade to show, and toggles two sections.
 */
import { onMount } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { ColorPanel } from "./color-panel"
import { toggleOpen } from "./panel-state"

/** The grade of a clip, with its curves and wheels. */
export function colorPanel(project: EditorProject) {
  onMount(() => {
    project.selection.select("index.tsx:shore")
    toggleOpen("curves")
    toggleOpen("wheels")
  })
  return (
    <div style={{ width: "360px", display: "flex", background: "var(--panel)" }}>
      <ColorPanel project={project} />
    </div>
  )
}

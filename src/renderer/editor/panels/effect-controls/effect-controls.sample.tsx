import { onMount } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { EffectControlsPanel } from "./effect-controls-panel"

/** A clip that grows by keyframes. */
export function effectControls(project: EditorProject) {
  onMount(() => project.select("index.tsx:dusk"))
  return (
    <div style={{ width: "520px", display: "flex", background: "var(--panel)" }}>
      <EffectControlsPanel project={project} />
    </div>
  )
}

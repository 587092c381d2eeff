/*
 * Shows the panel by itself at a fixed width, with one clip selected.
 */
import { onMount } from "solid-js"
import { offerCommands } from "../../commands/command"
import type { EditorProject } from "../../project/editor-project"
import { EFFECT_COMMANDS } from "./commands"
import { EffectControlsPanel } from "./effect-controls-panel"

// Runs once, when the module is loaded, and not with each panel.
offerCommands(EFFECT_COMMANDS)

/** A clip that grows by keyframes. */
export function effectControls(project: EditorProject) {
  // Until this selection is made on mount, nothing here picks a clip.
  onMount(() => project.selection.select("index.tsx:dusk"))
  return (
    <div style={{ width: "520px", display: "flex", background: "var(--panel)" }}>
      <EffectControlsPanel project={project} />
    </div>
  )
}

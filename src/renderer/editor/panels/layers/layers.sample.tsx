/*
 * Shows the layers panel alone, in a column 240px wide with 28px free above it.
 */
import type { EditorProject } from "../../project/editor-project"
import { LayersPanel } from "./layers-panel"

export const layers = (project: EditorProject) => (
  <div style={{ display: "flex", "flex-direction": "column", height: "100%", width: "240px", "padding-top": "28px" }}>
    <LayersPanel project={project} />
  </div>
)

/*
 * Shows the script panel for one project in a 300 px column, and puts the film's length in
 * `data-seconds` for tests to read.
 */
import type { EditorProject } from "../../project/editor-project"
import { ScriptPanel } from "./script-panel"

export const script = (project: EditorProject) => (
  <aside
    data-seconds={project.picture.duration()}
    style={{ position: "relative", display: "flex", "flex-direction": "column", width: "300px", height: "100%" }}
  >
    <div style={{ height: "28px" }} />
    <ScriptPanel project={project} />
  </aside>
)

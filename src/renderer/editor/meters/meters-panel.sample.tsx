import type { EditorProject } from "../project/editor-project"
import { MetersPanel } from "./meters-panel"

/** As it stands beside the timeline. */
export const meters = (project: EditorProject) => (
  <div style={{ display: "flex", width: "116px", height: "340px" }}>
    <MetersPanel project={project} />
  </div>
)

/*
 * Sets the skills panel in a column 260 pixels wide, below an empty strip of 28 pixels.
 */
import type { EditorProject } from "../../project/editor-project"
import { SkillsPanel } from "./skills-panel"

export const skills = (project: EditorProject) => (
  <aside style={{ position: "relative", display: "flex", "flex-direction": "column", width: "260px", height: "100%" }}>
    <div style={{ height: "28px" }} />
    <SkillsPanel project={project} />
  </aside>
)

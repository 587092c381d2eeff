/*
 * Shows the canvas for a given project inside a relatively positioned box.
 */
import type { EditorProject } from "../../project/editor-project"
import { Canvas } from "./canvas"

export const canvas = (project: EditorProject) => (
  <div style={{ position: "relative" }}>
    <Canvas project={project} />
  </div>
)

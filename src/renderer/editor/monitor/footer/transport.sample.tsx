/*
 * Shows one project's transport twice, once unconstrained and once in a box 400 pixels wide.
 */
import type { EditorProject } from "../../project/editor-project"
import { Transport } from "../transport"

export const transport = (project: EditorProject) => (
  <div>
    <Transport project={project} />
    <div style={{ width: "400px", "margin-top": "20px" }}>
      <Transport project={project} />
    </div>
  </div>
)

/*
 * Shows the library panel by itself in a column 420 pixels wide.
 */
import { LIBRARY_COMMANDS } from "../../actions/library/commands"
import { offerCommands } from "../../commands/command"
import type { EditorProject } from "../../project/editor-project"
import { LibraryPanel } from "./library-panel"

// The panel's footer names its commands by id, so they are offered when this module loads, before
// the panel is drawn.
offerCommands(LIBRARY_COMMANDS)

export const library = (project: EditorProject) => (
  <aside style={{ display: "flex", "flex-direction": "column", width: "420px", background: "var(--panel)" }}>
    <h2 style={{ height: "28px" }}>Project</h2>
    <LibraryPanel project={project} />
  </aside>
)

/*
 * Puts the file list in a fixed column beside an editor for the open file; being keyed, that
 * editor is built anew for each file, and no build error reaches it.
 */
import { Show } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { CodeEditor } from "./editor/code-editor"
import { FilesPanel } from "./files-panel"
import { openFileOf } from "./open-file"

export const code = (project: EditorProject) => (
  <div style={{ display: "flex", height: "100%" }}>
    <div style={{ display: "flex", "flex-direction": "column", width: "240px", "padding-top": "28px" }}>
      <FilesPanel project={project} />
    </div>
    <Show when={openFileOf(project).file()} keyed>
      {(file) => <CodeEditor file={file} error={null} />}
    </Show>
  </div>
)

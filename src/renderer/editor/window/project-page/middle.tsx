import { Show } from "solid-js"
import { CodeEditor } from "../../panels/code/editor/code-editor"
import { openFileOf } from "../../panels/code/open-file"
import { Jobs } from "../../panels/jobs/jobs"
import type { EditorProject } from "../../project/editor-project"
import { IconButton } from "../../ui/buttons/button"
import styles from "./middle.module.css"
import { Program } from "./program"

/** The middle of the window: Program, or the file that was opened beside it. */
export function Middle(props: { project: EditorProject }) {
  const { project } = props
  const open = openFileOf(project)
  return (
    <div class={styles.middle} data-file={open.isInFront() ? "" : undefined}>
      <Tabs project={project} />
      <Show when={open.isInFront() && open.file()} keyed fallback={<Program project={project} />}>
        {(file) => <CodeEditor file={file} />}
      </Show>
      <Jobs project={project} />
    </div>
  )
}

function Tabs({ project }: { project: EditorProject }) {
  const open = openFileOf(project)

  function sceneName(): string {
    const scene = project.scene()
    if (scene) project.follow(scene)
    return String(scene?.props.name || "Program")
  }

  return (
    <div class={styles.tabs} role="tablist" aria-label="Program and file">
      <button type="button" role="tab" aria-selected={!open.isInFront()} onClick={() => open.bringToFront(false)}>
        {sceneName()}
      </button>
      <Show when={open.file()}>
        {(file) => (
          <>
            <button type="button" role="tab" aria-selected={open.isInFront()} onClick={() => open.bringToFront(true)}>
              {file().path}
              {file().isDirty() && " •"}
            </button>
            <IconButton icon="close" iconSize={14} label="Close file" onClick={open.close} />
          </>
        )}
      </Show>
    </div>
  )
}

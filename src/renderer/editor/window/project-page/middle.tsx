/*
 * Shows either the Program or the code editor of an opened file, under a row of tabs that chooses
 * between them. Both parts take the open-file state from openFileOf(project): the tabs and the
 * close button change it, and Middle reads it to decide what to render.
 */
import { Show } from "solid-js"
import { Jobs } from "../../export/jobs/jobs"
import { CodeEditor } from "../../panels/code/editor/code-editor"
import { openFileOf } from "../../panels/code/open-file"
import type { EditorProject } from "../../project/editor-project"
import { IconButton } from "../../ui/buttons/button"
import { type Tab, Tabs } from "../../ui/buttons/tabs"
import styles from "./middle.module.css"
import { Program } from "./program"

/** The middle of the window: Program, or the file that was opened beside it. */
export function Middle(props: { project: EditorProject }) {
  const { project } = props
  const open = openFileOf(project)
  // The fallback also stands in for a file that is open but not in front. Since the Show is keyed,
  // another file gets a newly built CodeEditor instead of being passed into the old one.
  return (
    <div class={styles.middle}>
      <TabRow project={project} />
      <Show when={open.isInFront() && open.file()} keyed fallback={<Program project={project} />}>
        {(file) => <CodeEditor file={file} error={project.build.compileError()} />}
      </Show>
    </div>
  )
}

function TabRow({ project }: { project: EditorProject }) {
  const open = openFileOf(project)

  function sceneName(): string {
    const scene = project.picture.scene()
    if (scene) project.picture.follow(scene)
    // An empty name becomes "Program" as well as a missing one, because of || where ?? would let
    // it through.
    return String(scene?.props.name || "Program")
  }

  const tabs = (): Tab<"program" | "file">[] => {
    const file = open.file()
    const program = { id: "program", label: sceneName() } as const
    return file ? [program, { id: "file", label: `${file.label}${file.isDirty() ? " •" : ""}` }] : [program]
  }

  return (
    <div class={styles.tabs}>
      <Tabs
        label="Program and file"
        tabs={tabs()}
        chosen={open.isInFront() ? "file" : "program"}
        onChoose={(id) => open.bringToFront(id === "file")}
      />
      <Show when={open.file()}>
        <IconButton icon="close" iconSize={14} label="Close file" onClick={open.close} />
      </Show>
      <Jobs project={project} />
    </div>
  )
}

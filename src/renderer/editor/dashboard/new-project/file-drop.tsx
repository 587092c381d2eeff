import { createSignal, type ParentProps, Show } from "solid-js"
import { droppedPaths, hasFiles } from "../../actions/library/drop-files"
import { Icon } from "../../ui/icon"
import styles from "./file-drop.module.css"
import { newProjectFromFiles } from "./new-project"

/** A page on which files can be dropped anywhere, to start a project with them. */
export function FileDrop(props: ParentProps<{ class: string }>) {
  const [isOver, setIsOver] = createSignal(false)

  async function drop(event: DragEvent): Promise<void> {
    if (!hasFiles(event)) return
    event.preventDefault()
    setIsOver(false)
    await newProjectFromFiles(await droppedPaths(event))
  }

  return (
    <main
      class={`${props.class} ${styles.page}`}
      onDragOver={(event) => {
        if (!hasFiles(event)) return
        event.preventDefault()
        setIsOver(true)
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false)
      }}
      onDrop={drop}
      // No drag moves the pointer: that one ended without a word, as where its program has crashed.
      onPointerMove={() => setIsOver(false)}
    >
      {props.children}
      <Show when={isOver()}>
        <div class={styles.veil}>
          <Icon name="newFolder" size={32} />
          Drop to start a new project with these files
        </div>
      </Show>
    </main>
  )
}

import { type Accessor, createEffect, createSignal, on } from "solid-js"
import { askedFileOf } from "../../project/asked-file"
import type { EditorProject } from "../../project/editor-project"
import { perProject } from "../../project/per-project"
import { ask } from "../../ui/dialog/ask"
import { askBeforeClosing } from "../../ui/dialog/closing"
import { draftsUnder, dropDraft } from "../../ui/drafts"
import { type CodeFile, createCodeFile, draftKey } from "./editor/code-file"

/** The one file that stands open in a tab beside Program. */
export interface OpenFile {
  file: Accessor<CodeFile | null>
  /** The file shows, and Program doesn't. */
  isInFront: Accessor<boolean>
  bringToFront(isFile: boolean): void
  /** Opens a file by its path in the project, and shows it. */
  open(path: string): void
  /** Asks first where typed text would be lost. */
  close(): Promise<void>
}

export const openFileOf = perProject(createOpenFile)

/** Files with unsaved text, by project and path. They wait here while others are open. */
const unsaved = new Map<string, CodeFile>()

// A window that closes takes them along.
askBeforeClosing(() => {
  const lost = [...unsaved.values()].filter(({ isDirty }) => isDirty()).map(({ label }) => label)
  if (lost.length === 0) return undefined
  const body = "What was typed since it was last saved is lost."
  return { title: "Close without saving?", body, list: lost, confirm: "Close Anyway", danger: true }
})

function createOpenFile(project: EditorProject): OpenFile {
  const [file, setFile] = createSignal<CodeFile | null>(null)
  const [isInFront, setInFront] = createSignal(false)
  const keyOf = (path: string) => `${project.id}\n${path}`

  /** What is saved is read again when it is wanted again. */
  function leave(): void {
    const left = file()
    if (!left || left.isDirty()) return
    unsaved.delete(keyOf(left.path))
    left.destroy()
  }

  // What the last window ended with stands in its tab again.
  for (const path of draftsUnder(draftKey(project.id, ""))) {
    const kept = unsaved.get(keyOf(path)) ?? createCodeFile(project, path)
    unsaved.set(keyOf(path), kept)
    setFile(kept)
  }

  function open(path: string): void {
    setInFront(true)
    if (file()?.path === path) return
    leave()
    const opened = unsaved.get(keyOf(path)) ?? createCodeFile(project, path)
    unsaved.set(keyOf(path), opened)
    setFile(opened)
  }
  createEffect(on(askedFileOf(project)[0], (path) => path && open(path)))

  return {
    file,
    isInFront: () => isInFront() && file() !== null,
    bringToFront: (isFile) => void setInFront(isFile),
    open,
    async close() {
      const closed = file()
      if (!closed) return
      const mayClose =
        !closed.isDirty() ||
        (await ask({
          title: `Discard the changes to ${closed.label}?`,
          body: "What you typed since the last save is lost.",
          confirm: "Discard",
          danger: true,
        }))
      if (!mayClose) return
      unsaved.delete(keyOf(closed.path))
      dropDraft(draftKey(project.id, closed.path))
      if (file() === closed) setFile(null)
      setInFront(false)
      closed.destroy()
    },
  }
}

import { createMemo, createSignal, untrack } from "solid-js"
import type { ViewerContext } from "../../../../shared/chat/chat"
import { project } from "../../project/route"
import { type ChipKey, omit, readViewer } from "./viewer-context"

const NONE: ReadonlySet<ChipKey> = new Set()

/** What a chat sees of the editor, and which parts of that the person leaves out. Without an id it sees any project. */
export function createEditorView(projectId: () => string | undefined) {
  const editor = () => {
    const open = project()
    return open && (!projectId() || open.id === projectId()) ? open : undefined
  }
  const view = createMemo(() => {
    const open = editor()
    return open && readViewer(open)
  })
  const viewKey = () => `${view()?.viewer.projectId}:${view()?.viewer.sceneId}`
  /** A new scene brings every chip back. */
  const [leftOut, setLeftOut] = createSignal({ view: "", keys: NONE })
  const left = () => (leftOut().view === viewKey() ? leftOut().keys : NONE)

  return {
    editor,
    chips: () => view()?.chips ?? [],
    left,
    toggleChip(key: ChipKey): void {
      const keys = new Set(left())
      if (!keys.delete(key)) keys.add(key)
      setLeftOut({ view: viewKey(), keys })
    },
    /** What goes with a message. The chips may trail the playhead; this doesn't. */
    viewer: (): ViewerContext | null =>
      untrack(() => {
        const open = editor()
        return open ? omit(readViewer(open).viewer, left()) : null
      }),
  }
}

import { createSignal } from "solid-js"
import type { Draft } from "../session/draft"
import { attachFiles } from "./attach"

/** Files that are dropped on the chat go with its next message. */
export function createFileDrop(draft: Draft, focusField: () => void) {
  const [isOver, setOver] = createSignal(false)

  /** True for what it takes, which then is nobody else's. */
  function take(event: DragEvent): boolean {
    const types = event.dataTransfer?.types ?? []
    if (!["Files", "text/plain"].some((type) => types.includes(type))) return false
    event.preventDefault()
    event.stopPropagation()
    return true
  }

  return {
    isOver,
    over(event: DragEvent): void {
      if (!take(event)) return
      event.dataTransfer!.dropEffect = "copy"
      setOver(true)
    },
    leave({ currentTarget, relatedTarget }: DragEvent): void {
      if (!(currentTarget as Node).contains(relatedTarget as Node | null)) setOver(false)
    },
    async drop(event: DragEvent): Promise<void> {
      setOver(false)
      if (!take(event)) return
      const { files } = event.dataTransfer!
      // What comes from the Project panel carries its path as text.
      const path = event.dataTransfer!.getData("text/plain")
      if (files.length > 0) await attachFiles(draft, [...files])
      else if (/^(\/|[A-Za-z]:\\)/.test(path)) draft.add([path])
      focusField()
    },
  }
}

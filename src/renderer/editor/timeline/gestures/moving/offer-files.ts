const CHAT = "[data-place=agent]"

/** What a drag of clips does while the pointer is over the chat: there it offers their files, as a drag of files would. */
export function offerFiles(paths: readonly string[]) {
  let under: Element | null = null

  function tell(type: "dragover" | "dragleave" | "drop", path?: string): void {
    const dataTransfer = new DataTransfer()
    if (path) dataTransfer.setData("text/plain", path)
    under?.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
  }

  function leave(): void {
    tell("dragleave")
    under = null
  }

  return {
    /** Whether the pointer is there. */
    isOver({ clientX, clientY }: PointerEvent): boolean {
      const at = document.elementFromPoint(clientX, clientY)
      const next = at?.closest(CHAT) ? at : null
      if (under && !next) leave()
      under = next
      tell("dragover", paths[0])
      return next !== null
    },
    /** Lets them go there; tells whether they are over it. */
    drop(): boolean {
      if (!under) return false
      for (const path of paths) tell("drop", path)
      leave()
      return true
    },
    leave,
  }
}

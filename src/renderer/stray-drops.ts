/** Keeps a file or link that is dropped beside every panel from being opened in the page's place. */
export function guardDrops(): void {
  addEventListener("dragover", (event) => {
    if (event.defaultPrevented || isEditable(event.target)) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = "none"
  })
  addEventListener("drop", (event) => {
    const isText = isEditable(event.target) && !event.dataTransfer?.types.includes("Files")
    if (!isText) event.preventDefault()
  })
}

function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLInputElement ||
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLElement && target.isContentEditable)
  )
}

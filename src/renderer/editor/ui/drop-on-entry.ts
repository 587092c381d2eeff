/**
 * A browser asks twice whether a place takes what is dragged: when the pointer comes to it, and with each further move.
 * Places here answer the second; who lets go without a further move would drop nothing. So both get the same answer.
 */
export function installDropOnEntry(): () => void {
  const answer = (event: DragEvent) => {
    const { dataTransfer, clientX, clientY, shiftKey, ctrlKey, altKey, metaKey } = event
    const keys = { shiftKey, ctrlKey, altKey, metaKey }
    const place = { bubbles: true, cancelable: true, dataTransfer, clientX, clientY, ...keys }
    if (!event.target?.dispatchEvent(new DragEvent("dragover", place))) event.preventDefault()
  }
  addEventListener("dragenter", answer)
  return () => removeEventListener("dragenter", answer)
}

/**
 * For the mouse on a part of the window where people write: a press on one of its buttons leaves the keys there.
 * Elsewhere they would edit the film.
 */
export function keepKeys(event: MouseEvent & { currentTarget: Element }): void {
  if (!(event.target as Element).closest("button") || !event.currentTarget.contains(document.activeElement)) return
  event.preventDefault()
  event.stopPropagation()
}

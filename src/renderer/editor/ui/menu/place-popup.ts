/** Kept free below a popup, so that it stops above the status bar. */
const POPUP_BOTTOM = 26

const MARGIN = 4

export interface PopupPlace {
  x: number
  y: number
  /** It ends at `y` and opens upward. */
  above?: boolean
  /** It never starts above this. */
  minTop?: number
  /** Where it ends when there is no room on the right. */
  leftOf?: number
}

interface Size {
  width: number
  height: number
}

/** Where a popup of that size lies within the window; with a greatest height where it has to scroll. */
export function placePopup(
  size: Size,
  { above, leftOf, minTop = MARGIN, ...at }: PopupPlace,
  window: Size,
): { x: number; y: number; maxHeight?: number } {
  const bottom = window.height - POPUP_BOTTOM
  const right = window.width - MARGIN
  const fits = at.x + size.width <= right
  const x = Math.max(MARGIN, fits ? at.x : (leftOf ?? right) - size.width)
  const y = Math.max(minTop, Math.min(above ? at.y - size.height : at.y, bottom - size.height))
  const room = Math.max(0, (above ? at.y : bottom) - y)
  return size.height > room ? { x, y, maxHeight: room } : { x, y }
}

/** Whether a press closes a popup. On its owner it doesn't: that would open it again at once. */
export function pressedAway(target: Node | null, popup: Node, owner?: Node): boolean {
  return !popup.contains(target) && !owner?.contains(target)
}

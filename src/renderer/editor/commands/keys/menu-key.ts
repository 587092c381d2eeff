import { isByKey } from "../../ui/lead-focus"

const CLIP = "[data-selected]"
const ROW = '[data-row][aria-selected="true"]'

/** Clips reach beyond the lanes that show them. */
function isOnScreen(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  return element.checkVisibility() && right > 0 && left < innerWidth && bottom > 0 && top < innerHeight
}

/** The menu key opens the menu of what is chosen in a list that has the focus, or else in the film. */
export function installMenuKey(): () => void {
  const open = (event: MouseEvent) => {
    const focused = document.activeElement ?? document.body
    if (!event.isTrusted || !isByKey() || focused.closest("[data-row], dialog, [popover], input, textarea")) return
    const chosen = [...focused.querySelectorAll(focused === document.body ? CLIP : ROW)].find(isOnScreen)
    event.preventDefault()
    if (!chosen) return
    event.stopPropagation()
    const { left, right, top, bottom } = chosen.getBoundingClientRect()
    const at = { clientX: (Math.max(0, left) + Math.min(innerWidth, right)) / 2, clientY: (top + bottom) / 2 }
    chosen.dispatchEvent(new MouseEvent("contextmenu", { ...at, bubbles: true, cancelable: true }))
  }
  addEventListener("contextmenu", open, { capture: true })
  return () => removeEventListener("contextmenu", open, { capture: true })
}

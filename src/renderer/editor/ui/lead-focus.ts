// Where a key leads, the focus goes too. The mouse is there already.

let isOnKeys = false

/** Whether the person did the last thing with a key. */
export const isByKey = () => isOnKeys

if (typeof window !== "undefined") {
  const note = ({ type }: Event) => {
    isOnKeys = type === "keydown"
  }
  for (const type of ["keydown", "pointerdown"]) addEventListener(type, note, { capture: true })
}

/** Set on the parts of the window that open and close, with their name. */
export type Part = "left" | "right" | "bottom" | "agent" | "export" | "page"

const LISTS = '[role="listbox"], [role="tree"]'
const ROWS = '[role="treeitem"], [data-row]'
const CONTROLS = 'input, textarea, [contenteditable="true"], button, a[href], [tabindex="0"]'
/** What only leads to other parts, or acts on the whole list. */
const HEADS = '[role="tablist"], header, [data-head]'

/** Puts the focus into a part that somebody has just asked for by key. */
export function leadTo(name: Part): void {
  if (!isByKey()) return
  const reach = () => {
    const start = startOf(document.querySelector(`[data-part="${name}"]:not([hidden])`))
    start?.focus()
    return start
  }
  const reached = reach()
  // A part that opens may be drawn only now. What still stands was left by somebody who has gone on.
  const again = () => {
    if (document.activeElement === document.body && !reached?.checkVisibility()) reach()
    if (document.activeElement?.matches(LISTS)) awaitRows(document.activeElement, reach)
  }
  requestAnimationFrame(() => requestAnimationFrame(again))
}

/** A list may still be read when it opens. Whoever goes on elsewhere meanwhile stays there. */
function awaitRows(list: Element, reach: () => void): void {
  const observer = new MutationObserver(reach)
  observer.observe(list, { childList: true, subtree: true })
  list.addEventListener("focusout", () => observer.disconnect(), { once: true })
  reach()
}

/** What is marked for it, or holds it, the chosen row of a list or its first one, or else the first control. */
function startOf(part: Element | null): HTMLElement | undefined {
  const shown = (selector: string) =>
    [...(part?.querySelectorAll<HTMLElement>(selector) ?? [])].filter(
      (element) => element.checkVisibility() && !element.matches(":disabled"),
    )
  const rows = shown(ROWS)
  const controls = shown(CONTROLS)
  return (
    controls.find((control) => control.closest("[data-start]")) ??
    rows.find(({ ariaSelected }) => ariaSelected === "true") ??
    rows[0] ??
    shown(LISTS)[0] ??
    controls.find((control) => !control.closest(HEADS)) ??
    controls[0]
  )
}

const takers: (() => void)[] = []

if (typeof window !== "undefined") {
  addEventListener(
    "keydown",
    (event) => {
      const take = takers.at(-1)
      if (event.key !== "Escape" || !take || hasOwnKeys(event.target)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      take()
    },
    { capture: true },
  )
}

/** Escape goes to whoever asked last, before any other handler of the page. Gives what ends it. */
export function takeEscape(take: () => void): () => void {
  takers.push(take)
  return () => {
    const at = takers.lastIndexOf(take)
    if (at >= 0) takers.splice(at, 1)
  }
}

/** Menus answer every key themselves while they have the focus. */
const hasOwnKeys = (target: EventTarget | null) => target instanceof Element && !!target.closest("[popover]")

const ROWS = "li, [role=listitem], [role=treeitem], [role=option]"
const CONTROLS = "button, input, a[href], [tabindex]"

/**
 * Whoever deletes the row that has the focus goes on with the next one. Without this the focus would be nowhere, and the
 * next key would be about something else.
 */
export function installRowFocus(): () => void {
  let observer: MutationObserver | undefined

  function follow({ target }: Event): void {
    observer?.disconnect()
    if (!(target instanceof Element)) return
    const row = target.closest(ROWS)
    const list = row?.parentElement
    if (!list) return
    const place = () => [...list.children].indexOf(row)
    let at = place()
    const control = [...row.querySelectorAll(CONTROLS)].indexOf(target)
    observer = new MutationObserver(() => {
      if (row.isConnected) at = place()
      if (row.isConnected || document.activeElement !== document.body) return
      observer?.disconnect()
      const next = list.isConnected && (list.children[at] ?? list.children[at - 1])
      if (!next) return
      const controls = next.querySelectorAll<HTMLElement>(CONTROLS)
      const heir = target === row ? (next as HTMLElement) : (controls[control] ?? controls[0])
      // Where somebody else deletes it, the view stays.
      heir?.focus({ preventScroll: true })
    })
    observer.observe(list, { childList: true, subtree: true })
  }

  /** Whoever leaves a row that stays wants to be elsewhere. One that is removed loses the focus just before that. */
  function leave({ target }: Event): void {
    const followed = observer
    queueMicrotask(() => target instanceof Element && target.isConnected && followed?.disconnect())
  }

  addEventListener("focusin", follow)
  addEventListener("focusout", leave)
  return () => {
    observer?.disconnect()
    removeEventListener("focusin", follow)
    removeEventListener("focusout", leave)
  }
}

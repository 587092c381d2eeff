const BUTTONS = "button:not(:disabled)"
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

/** Makes the buttons of a bar one stop for the Tab key: the one used last. The arrow keys go from one to the next. */
export function oneStop(bar: HTMLElement): void {
  let stop: Element | undefined
  const buttons = () => [...bar.querySelectorAll<HTMLElement>(BUTTONS)]

  function keepOne(): void {
    const all = buttons()
    if (!stop || !all.includes(stop as HTMLElement)) stop = all[0]
    for (const button of all) {
      const tabIndex = button === stop ? 0 : -1
      if (button.tabIndex !== tabIndex) button.tabIndex = tabIndex
    }
  }

  // It goes with the bar.
  new MutationObserver(keepOne).observe(bar, { childList: true, subtree: true, attributeFilter: ["disabled"] })
  bar.addEventListener("focusin", ({ target }) => {
    stop = target as Element
    keepOne()
  })
  bar.addEventListener("keydown", (event) => {
    const all = buttons()
    const at = all.indexOf(event.target as HTMLElement)
    const by = STEPS[event.key]
    const next = { Home: all[0], End: all.at(-1) }[event.key] ?? (by && all[(at + by + all.length) % all.length])
    if (at < 0 || !next || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    event.preventDefault()
    event.stopPropagation()
    next.focus()
  })
  keepOne()
}

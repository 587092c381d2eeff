import { createSignal, onCleanup } from "solid-js"

/** How long the pointer rests on a row before its submenu opens, or before another row's submenu closes. */
const DELAY_MS = 150

/** Which row of a menu has its submenu open. */
export function createSubmenu() {
  const [open, setOpen] = createSignal<{ row: string; hasFocus: boolean } | null>(null)
  let waiting: ReturnType<typeof setTimeout> | undefined
  /** What the pointer has reached stays open. */
  const stay = () => clearTimeout(waiting)
  const close = () => void setOpen(null)
  onCleanup(stay)

  function show(row: string, hasFocus: boolean): void {
    stay()
    const shown = open()
    if (shown?.row !== row || (hasFocus && !shown.hasFocus)) setOpen({ row, hasFocus })
  }

  return {
    open,
    show,
    close,
    stay,
    /** The pointer has come to a row. */
    pointAt(row: string, hasSubmenu: boolean): void {
      stay()
      if (hasSubmenu) waiting = setTimeout(() => show(row, false), DELAY_MS)
      else if (open()) waiting = setTimeout(close, DELAY_MS)
    },
  }
}

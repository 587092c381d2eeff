import { createSignal, Show } from "solid-js"
import type { MenuEntry } from "./entries"
import { Popup } from "./popup"

const [menu, setMenu] = createSignal<{ items: MenuEntry[]; x: number; y: number } | null>(null)

/** Opens a list at the pointer, or at another point. */
export function openContextMenu(
  event: MouseEvent,
  items: MenuEntry[],
  { x, y } = { x: event.clientX, y: event.clientY },
): void {
  event.preventDefault()
  event.stopPropagation()
  setMenu({ items, x, y })
}

/** Stands once in the page. */
export function ContextMenuHost() {
  return (
    <Show when={menu()} keyed>
      {(open) => <Popup {...open} onClose={() => setMenu(null)} />}
    </Show>
  )
}

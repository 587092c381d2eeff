/*
 * Builds a small page on which the menu bar, a menu button and a select within a dialog can be
 * tried. Rows, the select and the dialog's submit all write to one signal, shown in the output
 * element, so the latest of them replaces what stood there. A listener on the window writes there
 * too when Escape gets through to it.
 */
import { createSignal, onCleanup, onMount, Show } from "solid-js"
import { Button } from "../buttons/button"
import { Dialog } from "../dialog/dialog"
import type { MenuEntry } from "./entries"
import { MenuBar } from "./menu-bar"
import { MenuButton } from "./menu-button"
import { Select } from "./select"

/** A bar, and a list within a dialog. What ran last, or which key came through to the page, stands below. */
export function menus() {
  const [last, setLast] = createSignal("")
  const [hasSnapping, setHasSnapping] = createSignal(true)
  const [isAsking, setIsAsking] = createSignal(false)
  const row = (label: string) => ({ label, run: () => setLast(label) })
  const file = (): MenuEntry[] => [{ ...row("New"), hint: "Ctrl+N" }, row("Open...")]
  const edit = (): MenuEntry[] => [
    {
      label: "Snapping",
      keepOpen: true,
      run: () => setHasSnapping(!hasSnapping()),
      // A getter, because the bar asks for its entries once per opening: a plain value would keep
      // the state from then, and the check mark wouldn't change while `keepOpen` holds the menu
      // open.
      get checked() {
        return hasSnapping()
      },
    },
    { ...row("Redo"), disabled: true },
    { separator: true },
    { label: "Trim", items: [row("Ripple"), row("Roll")] },
  ]
  onMount(() => {
    // Hears Escape only if nothing on the way up stopped the event, so "Escape" in the output
    // means that a menu or dialog let the key through.
    const hear = ({ key }: KeyboardEvent) => key === "Escape" && setLast("Escape")
    addEventListener("keydown", hear)
    onCleanup(() => removeEventListener("keydown", hear))
  })
  return (
    <main style={{ padding: "16px", display: "grid", gap: "12px", "place-content": "start" }}>
      <MenuBar
        menus={[
          { name: "File", entries: file },
          { name: "Edit", entries: edit },
        ]}
      />
      <MenuButton title="More" items={() => [{ ...row("Unlink"), disabled: true }]}>
        More
      </MenuButton>
      <Button onClick={() => setIsAsking(true)}>Frame size</Button>
      <output>{last()}</output>
      <Show when={isAsking()}>
        <Dialog title="Frame size" onClose={() => setIsAsking(false)} onSubmit={() => setLast("Submitted")}>
          <Select
            title="Format"
            value="square"
            options={[
              { value: "wide", label: "Wide" },
              { value: "square", label: "Square" },
              { value: "light", label: "Extra light" },
              { value: "bold", label: "Extra bold" },
            ]}
            onChange={setLast}
          />
        </Dialog>
      </Show>
    </main>
  )
}

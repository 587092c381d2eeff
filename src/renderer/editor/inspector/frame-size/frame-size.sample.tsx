/*
 * Opens the dialog at once and prints what it applies. Without a given size it starts from its own
 * defaults, and each opening mounts it anew, so an earlier size isn't remembered.
 */
import { createSignal, Show } from "solid-js"
import { FrameSizeDialog } from "./frame-size-dialog"

export function frameSize() {
  const [isOpen, setIsOpen] = createSignal(true)
  const [applied, setApplied] = createSignal("nothing")
  return (
    <main>
      <button type="button" onClick={() => setIsOpen(true)}>
        Open
      </button>
      <output>{applied()}</output>
      <Show when={isOpen()}>
        <FrameSizeDialog
          width={undefined}
          height={undefined}
          onApply={({ width, height }) => setApplied(`${width} × ${height}`)}
          onClose={() => setIsOpen(false)}
        />
      </Show>
    </main>
  )
}

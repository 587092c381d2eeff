import { ConfirmHost } from "./dialog/confirm-host"
import { ContextMenuHost } from "./menu/context-menu"
import { Tips } from "./notices/tips"
import { Toasts } from "./notices/toasts"

/** Everything that comes up above the page from wherever it is called. Stands once in it. */
export function Overlays() {
  return (
    <>
      <ContextMenuHost />
      <ConfirmHost />
      <Tips />
      <Toasts />
    </>
  )
}

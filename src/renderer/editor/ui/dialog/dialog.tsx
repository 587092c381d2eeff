import { type JSX, onCleanup, onMount, Show } from "solid-js"
import { Portal } from "solid-js/web"
import { IconButton } from "../buttons/button"
import { takeEscape } from "../escape"
import { topLayer } from "../top-layer"
import styles from "./dialog.module.css"

interface DialogProps {
  title: string
  /** Asked for by Escape, and by a press beside it where that is allowed. */
  onClose: () => void
  /** What Enter in one of its fields does. */
  onSubmit?: () => void
  /** What Ctrl+S does, wherever in it the focus is. */
  onSave?: () => void
  closesOnPressBeside?: boolean
  /** It has no other button that closes it. */
  hasCloseButton?: boolean
  role?: "dialog" | "alertdialog"
  /** The id of the sentence that describes it. */
  describedBy?: string
  width?: number
  /** Its buttons, at the right end of its foot. */
  buttons?: JSX.Element
  children: JSX.Element
}

/** A frame above the dimmed page; nothing else can be reached until it closes. */
export function Dialog(props: DialogProps) {
  return (
    <Portal mount={topLayer()}>
      <Frame {...props} />
    </Portal>
  )
}

/** On a check box Enter would answer the dialog, as it does in a field. */
function tickByEnter(event: KeyboardEvent): void {
  const { key, target } = event
  if (key !== "Enter" || !(target instanceof HTMLInputElement) || target.type !== "checkbox") return
  event.preventDefault()
  target.click()
}

function Frame(props: DialogProps) {
  let dialog!: HTMLDialogElement
  onMount(() => {
    dialog.showModal()
    onCleanup(takeEscape(() => props.onClose()))
  })
  // After a press on its words nothing has the focus, so the window hears it.
  const save = (event: KeyboardEvent) => {
    if (!props.onSave || event.key.toLowerCase() !== "s" || !(event.metaKey || event.ctrlKey)) return
    if (topLayer() !== dialog) return
    event.preventDefault()
    props.onSave()
  }
  addEventListener("keydown", save, { capture: true })
  onCleanup(() => removeEventListener("keydown", save, { capture: true }))
  // Closing gives the focus back to where it was.
  onCleanup(() => dialog.close())

  return (
    <dialog
      ref={dialog}
      class={styles.dialog}
      role={props.role}
      aria-label={props.title}
      aria-describedby={props.describedBy}
      style={props.width ? { width: `${props.width}px`, "max-width": "calc(100vw - 48px)" } : undefined}
      on:keydown={(event) => {
        event.stopPropagation()
        tickByEnter(event)
      }}
      on:cancel={(event) => {
        event.preventDefault()
        props.onClose()
      }}
      on:pointerdown={(event) => {
        if (props.closesOnPressBeside && event.target === dialog) props.onClose()
      }}
    >
      <form
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          props.onSubmit?.()
        }}
      >
        <h2>
          {props.title}
          <Show when={props.hasCloseButton}>
            <IconButton icon="close" label="Close" onClick={props.onClose} />
          </Show>
        </h2>
        {props.children}
        <Show when={props.buttons}>
          <footer>{props.buttons}</footer>
        </Show>
      </form>
    </dialog>
  )
}

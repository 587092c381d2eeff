import { onMount } from "solid-js"
import styles from "./name-edit.module.css"

/** A name while it is typed in its place. `onEnd` hears it once, and nothing when the person gave up. */
export function NameEdit(props: {
  name: string
  label?: string
  /** It is no file's name, which keeps its ending. */
  isPlain?: boolean
  onEnd: (typed?: string) => void
}) {
  // What is typed stays, whatever is learnt meanwhile of what has the name.
  const { name } = props
  let field!: HTMLInputElement
  let hasEnded = false

  function end(typed?: string): void {
    // Taking the field away takes the focus from it, too.
    if (hasEnded) return
    hasEnded = true
    props.onEnd(typed)
  }

  /** A row that changes places takes the focus along. */
  function leave(): void {
    if (document.activeElement !== field || !document.hasFocus()) end(field.value)
  }

  onMount(() =>
    setTimeout(() => {
      // Where a name has more room than shows of it, its list would move to the side.
      field.focus({ preventScroll: true })
      const dot = props.isPlain ? 0 : name.lastIndexOf(".")
      field.setSelectionRange(0, dot > 0 ? dot : name.length)
    }),
  )

  return (
    <input
      ref={field}
      class={styles.field}
      aria-label={props.label ?? "Name"}
      spellcheck={false}
      value={name}
      on:click={(event) => event.stopPropagation()}
      on:dblclick={(event) => event.stopPropagation()}
      on:keydown={(event) => {
        event.stopPropagation()
        if (event.key !== "Escape" && event.key !== "Enter") return
        // The same press would also open what gets the focus.
        event.preventDefault()
        const around = listAround(field)
        end(event.key === "Enter" ? field.value : undefined)
        around?.focus()
      }}
      onBlur={() => queueMicrotask(leave)}
    />
  )
}

/** Where the arrow keys go on after a name in a list: the row itself may be drawn anew under it. */
const listAround = (field: Element) =>
  field.closest<HTMLElement>('[role="listbox"]') ??
  field.closest('[role="listitem"]')?.querySelector<HTMLElement>("[data-row]")

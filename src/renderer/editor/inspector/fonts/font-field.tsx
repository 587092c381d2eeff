/*
 * A button that shows the current font and opens the font menu below or above itself. Opening
 * takes a snapshot of what is written, which the field shows until the menu closes, while previews
 * go straight to the owner. A pick closes the menu, remembers the family and then commits it.
 */
import { createSignal, Show } from "solid-js"
import { Field } from "../../ui/fields/field"
import { Icon } from "../../ui/icon"
import styles from "../../ui/menu/select.module.css"
import { inItsFace, recentFonts, setRecentFonts } from "./font-families"
import { FontMenu } from "./font-menu"
import { pushRecent } from "./font-rows"

export interface FontFieldProps {
  label: string
  /** As it is written. */
  family: string | undefined
  /** What draws when none is written. */
  defaultFamily?: string
  /** Several elements differ. */
  mixed?: boolean
  /** Shows a family without writing it; null puts back what is written. */
  onPreview: (family: string | null) => void
  onCommit: (family: string | undefined) => void
}

interface OpenMenu {
  query: string
  box: DOMRect
  /** The source's own, whatever is previewed meanwhile. */
  family: string | undefined
  mixed: boolean
}

export function FontField(props: FontFieldProps) {
  const [menu, setMenu] = createSignal<OpenMenu | null>(null)
  // A preview may come back through props.family, so the snapshot answers as long as the menu is
  // open.
  const written = () => menu() ?? { family: props.family, mixed: props.mixed ?? false }
  // Mixed gives undefined here, so the label "Mixed" isn't drawn in some family's face.
  const family = () => (written().mixed ? undefined : (written().family ?? props.defaultFamily))
  const shown = () => (written().mixed ? "Mixed" : (family() ?? ""))
  let button!: HTMLButtonElement

  function open(query = ""): void {
    setMenu({ query, box: button.getBoundingClientRect(), family: props.family, mixed: props.mixed ?? false })
  }

  function close(): void {
    setMenu(null)
    button.focus()
  }

  function press(event: KeyboardEvent): void {
    // A typed letter opens the menu and becomes the start of its search: "r" opens it with the
    // query "r". Space is left to the button itself.
    const isLetter = event.key.length === 1 && event.key !== " " && !event.metaKey && !event.ctrlKey && !event.altKey
    if (menu() || !(isLetter || event.key === "ArrowDown" || event.key === "Enter")) return
    // Without this, Enter would also click the button, and the click would close the menu that was
    // just opened.
    event.preventDefault()
    event.stopPropagation()
    open(isLetter ? event.key : "")
  }

  function pick(picked: string | undefined): void {
    close()
    // Going back to the default passes undefined, which is committed but doesn't join the recent
    // families.
    if (picked !== undefined) setRecentFonts(pushRecent(recentFonts(), picked))
    props.onCommit(picked)
  }

  return (
    <Field label={props.label}>
      <button
        ref={button}
        type="button"
        class={styles.select}
        aria-label={`${props.label}: ${shown()}`}
        aria-haspopup="dialog"
        aria-expanded={menu() !== null}
        on:keydown={press}
        onClick={() => (menu() ? close() : open())}
      >
        <span style={family() ? inItsFace(family()!) : undefined}>{shown()}</span>
        <Icon name="chevronDown" size={13} />
      </button>
      <Show when={menu()} keyed>
        {({ query, box, family, mixed }) => (
          <FontMenu
            box={box}
            owner={button}
            query={query}
            family={mixed ? null : family}
            defaultFamily={props.defaultFamily}
            onPreview={props.onPreview}
            onPick={pick}
            onCancel={close}
          />
        )}
      </Show>
    </Field>
  )
}

/*
 * Lets a person choose a workspace's icon by button or by typing, and reports the choice through
 * `onPick`. The chosen icon lives with the caller: `props.icon` decides which button is checked
 * and whether the text field shows anything. Typed text is first cut down to its last visible
 * character and must then pass as an emoji.
 */
import { For, type ParentProps } from "solid-js"
import { isEmoji } from "../../../../shared/workspace-look"
import styles from "./icon-picker.module.css"
import { EMOJI, lastGrapheme } from "./identity"
import { WorkspaceIcon } from "./workspace-icon"

interface IconPickerProps {
  id?: string
  name: string
  /** Empty for the name's first letter. */
  icon: string
  onPick: (icon: string) => void
}

/** A workspace's icon: its letter, one of a few emoji, or any other one. */
export function IconPicker(props: IconPickerProps) {
  // The icon if it is not among those on offer, otherwise empty. With "🔥" its button is checked
  // and the field stays blank.
  const custom = () => (props.icon && !EMOJI.includes(props.icon) ? props.icon : "")

  function take(field: HTMLInputElement): void {
    // Taking the last character lets a new emoji replace the old one without deleting it first:
    // "🎬🔥" gives "🔥".
    const icon = lastGrapheme(field.value)
    // A letter is refused and the field goes back to what it showed. An emptied field passes and
    // picks no icon.
    if (icon && !isEmoji(icon)) {
      field.value = custom()
      return
    }
    // Written by hand, because typing the same emoji twice leaves `custom()` unchanged and so
    // would not redraw the field.
    field.value = icon
    props.onPick(icon)
  }

  return (
    <div class={styles.icons} role="radiogroup" aria-label="Icon">
      <Choice
        isChosen={!props.icon}
        label="No icon: the first letter of the name"
        tip="No icon: the first letter of the name"
        onPick={() => props.onPick("")}
      >
        <WorkspaceIcon id={props.id} name={props.name} icon="" />
      </Choice>
      <For each={EMOJI}>
        {(emoji) => (
          <Choice isChosen={props.icon === emoji} label={emoji} onPick={() => props.onPick(emoji)}>
            {emoji}
          </Choice>
        )}
      </For>
      <input
        type="text"
        spellcheck={false}
        autocomplete="off"
        placeholder="Other"
        aria-label="Another emoji"
        data-tip="Type or paste any emoji"
        data-chosen={custom() ? "" : undefined}
        value={custom()}
        onInput={(event) => !event.isComposing && take(event.currentTarget)}
        onCompositionEnd={({ currentTarget }) => take(currentTarget)}
        onBlur={({ currentTarget }) => {
          // An offered emoji typed here stays visible until the field is left; from then on only
          // its button shows it.
          currentTarget.value = custom()
        }}
      />
    </div>
  )
}

function Choice(props: ParentProps<{ isChosen: boolean; label: string; tip?: string; onPick: () => void }>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native radio button can't be an emoji.
    <button
      type="button"
      role="radio"
      aria-checked={props.isChosen}
      aria-label={props.label}
      data-tip={props.tip}
      onClick={() => props.onPick()}
      on:keydown={(event) => {
        if (event.key !== "Enter") return
        // As with every other field, Enter is also the end of the form.
        event.preventDefault()
        // Picked before submitting, so the form is sent with this icon. Outside a form only the
        // pick happens.
        props.onPick()
        event.currentTarget.form?.requestSubmit()
      }}
    >
      {props.children}
    </button>
  )
}

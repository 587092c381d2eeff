import { onCleanup, Show, useContext } from "solid-js"
import { Icon } from "../icon"
import { errText, notify } from "../toast"
import styles from "./color-field.module.css"
import { Field } from "./field"
import { type KeyCtl, KeyToggle } from "./key-toggle"
import { FieldGestures } from "./number-field"
import { swatchHex } from "./swatch"
import { TextBox } from "./text-box"

interface ScreenPicker {
  open(): Promise<{ sRGBHex: string }>
}

const ScreenPicker = (globalThis as { EyeDropper?: new () => ScreenPicker }).EyeDropper

/** A colour to pick, to take from the screen, or to write. */
export function ColorField(props: {
  label: string
  value: unknown
  onChange: (color: string | undefined) => void
  /** The colour that counts while none is written; without one, nothing is coloured then. */
  placeholder?: string
  keyCtl?: KeyCtl
}) {
  const gestures = useContext(FieldGestures)
  const swatch = () => swatchHex(props.value || props.placeholder)
  /** What the swatch showed when the picker opened; nothing while it is closed. */
  let before: string | undefined

  /** All colours that come up while the picker is open are one change. */
  function pick(color: string): void {
    if (before === undefined) {
      before = swatch()
      gestures.begin()
    }
    if (color !== before) {
      props.onChange(color)
      return
    }
    // Escape in the picker brings the first colour back, and no other word comes from it.
    before = undefined
    gestures.cancel()
  }

  function endPicking(): void {
    if (before !== undefined) gestures.commit()
    before = undefined
  }

  onCleanup(endPicking)

  async function pickFromScreen(event: MouseEvent): Promise<void> {
    event.preventDefault()
    event.stopPropagation()
    try {
      const { sRGBHex } = await new ScreenPicker!().open()
      props.onChange(sRGBHex)
    } catch (error) {
      if (!(error instanceof DOMException && error.name === "AbortError")) {
        console.warn(`The screen's colour picker failed: ${errText(error)}`)
        notify("Failed to pick color from screen", "error")
      }
    }
  }

  return (
    <Field label={props.label} after={<KeyToggle keyCtl={props.keyCtl} />}>
      <input
        type="color"
        class={styles.swatch}
        aria-label={`${props.label}: swatch`}
        data-none={props.value || props.placeholder ? undefined : ""}
        value={swatch()}
        onInput={({ currentTarget }) => pick(currentTarget.value)}
        onChange={endPicking}
      />
      <TextBox
        label={props.label}
        value={String(props.value ?? "")}
        placeholder={props.placeholder}
        onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.blur()}
        onChange={({ currentTarget }) => props.onChange(currentTarget.value || undefined)}
      />
      <Show when={ScreenPicker}>
        <button
          type="button"
          class={styles.dropper}
          aria-label="Pick color from screen"
          data-tip="Pick color from screen"
          on:click={pickFromScreen}
        >
          <Icon name="dropper" size={14} />
        </button>
      </Show>
    </Field>
  )
}

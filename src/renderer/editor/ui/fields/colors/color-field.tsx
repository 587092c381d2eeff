/*
 * Puts the ways to set one colour into a row: a swatch, a text box and, where the browser offers
 * EyeDropper, a button. Each reports through the same onChange, and the row keeps no colour
 * itself, so it shows whatever comes back in its props. An emptied text box reports undefined,
 * after which the placeholder colours the swatch.
 */
import { Show } from "solid-js"
import { Icon } from "../../icon"
import { errText, notify } from "../../toast"
import { Field } from "../field"
import { type KeyCtl, KeyToggle } from "../key-toggle"
import { TextBox } from "../text/text-box"
import styles from "./color-field.module.css"
import { ColorSwatch } from "./color-swatch"
import { swatchHex } from "./swatch"

interface ScreenPicker {
  open(): Promise<{ sRGBHex: string }>
}

/**
 * Undefined where the browser has no EyeDropper. The button is then not rendered, and that is what
 * lets pickFromScreen use it with a bare `!`.
 */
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
  async function pickFromScreen(event: MouseEvent): Promise<void> {
    event.preventDefault()
    event.stopPropagation()
    try {
      const { sRGBHex } = await new ScreenPicker!().open()
      props.onChange(sRGBHex)
    } catch (error) {
      // Leaving the picker with Escape rejects with an AbortError. That is a choice and no
      // failure, so the value stays and nobody is told.
      if (!(error instanceof DOMException && error.name === "AbortError")) {
        console.warn(`The screen's colour picker failed: ${errText(error)}`)
        notify("Failed to pick color from screen", "error")
      }
    }
  }

  return (
    <Field label={props.label} after={<KeyToggle keyCtl={props.keyCtl} />}>
      <ColorSwatch
        label={`${props.label}: swatch`}
        color={swatchHex(props.value || props.placeholder)}
        isNone={!props.value && !props.placeholder}
        onChange={props.onChange}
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

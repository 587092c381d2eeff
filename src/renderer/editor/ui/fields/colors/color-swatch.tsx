import { onCleanup, useContext } from "solid-js"
import { FieldGestures } from "../numbers/number-field"
import styles from "./color-swatch.module.css"

/** A colour that opens the system's picker. All colours that come up while that is open are one change. */
export function ColorSwatch(props: {
  label: string
  /** As "#rrggbb". */
  color: string
  /** Nothing is coloured yet. */
  isNone?: boolean
  onChange: (color: string) => void
}) {
  const gestures = useContext(FieldGestures)
  /** What the swatch showed when the picker opened; nothing while it is closed. */
  let before: string | undefined

  function pick(color: string): void {
    if (before === undefined) {
      before = props.color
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

  // What the swatch shows must not be read here: whatever it comes from may be on its way out, too.
  onCleanup(endPicking)

  return (
    <input
      type="color"
      class={styles.swatch}
      aria-label={props.label}
      data-none={props.isNone ? "" : undefined}
      value={props.color}
      onInput={({ currentTarget }) => pick(currentTarget.value)}
      onChange={({ currentTarget }) => {
        endPicking()
        // Where nothing came of it, the picker's colour would stay.
        currentTarget.value = props.color
      }}
    />
  )
}

/*
 * Draws a native range input over a value that its owner holds, and passes on the input's reading
 * as a number.
 */
import styles from "./slider.module.css"

/** A value along a line. `onInput` follows the drag, `onChange` hears its end. */
export function Slider(props: {
  label: string
  value: number
  min: number
  max: number
  step?: number
  onInput?: (value: number) => void
  onChange?: (value: number) => void
  disabled?: boolean
}) {
  // How far the value lies between the ends: 30 between 20 and 40 gives 0.5. A range without width
  // gives 0 instead of a division by zero.
  const share = () => (props.max > props.min ? (props.value - props.min) / (props.max - props.min) : 0)
  return (
    <input
      type="range"
      class={styles.slider}
      style={{ "--share": share() }}
      aria-label={props.label}
      min={props.min}
      max={props.max}
      step={props.step ?? "any"}
      value={props.value}
      disabled={props.disabled}
      onInput={({ currentTarget }) => props.onInput?.(currentTarget.valueAsNumber)}
      onChange={({ currentTarget }) => props.onChange?.(currentTarget.valueAsNumber)}
    />
  )
}

/*
 * Puts a labeled select inside a setting row, and builds the options for it from names or numbers.
 * The select works with strings, so numbers go in as text and the caller converts them back.
 */
import type { JSX } from "solid-js"
import { Select, type SelectOption } from "../../ui/menu/select"
import { Setting } from "./setting"

/** One of some values, under its name. */
export function Choice<Value extends string>(props: {
  label: string
  value: Value
  options: readonly SelectOption<Value>[]
  onChange: (value: Value) => void
  note?: string
  warning?: JSX.Element
}) {
  return (
    <Setting label={props.label} note={props.note} warning={props.warning}>
      <Select
        title={props.label}
        value={props.value}
        options={props.options}
        onChange={(value) => props.onChange(value)}
      />
    </Setting>
  )
}

/** Options for values that have names. */
export function named<Value extends string>(
  values: readonly Value[],
  labels: Readonly<Record<Value, string>>,
): SelectOption<Value>[] {
  // The order of the values is the order of the menu.
  return values.map((value) => ({ value, label: labels[value] }))
}

/** Options for numbers. */
export function numbered(values: readonly number[], label: (value: number) => string): SelectOption[] {
  // With a label that adds " Hz", 48000 becomes the value "48000" under the label "48000 Hz".
  return values.map((value) => ({ value: String(value), label: label(value) }))
}

import { Select, type SelectOption } from "../menu/select"
import { Field } from "./field"

/** One of some values. The one that counts when none is written is written as absent. */
export function SelectField(props: {
  label: string
  value: string | null | undefined
  options: readonly SelectOption[]
  onChange: (value: string | undefined) => void
  /** What counts when none is written. */
  fallback?: string
  /** Names the choice of none, and what matches no option. */
  none?: string
}) {
  const options = () =>
    props.none !== undefined && props.fallback === undefined
      ? [{ value: "", label: props.none }, ...props.options]
      : props.options
  const shown = () => {
    const value = props.value ?? props.fallback ?? ""
    return options().some((option) => option.value === value) ? value : ""
  }
  return (
    <Field label={props.label}>
      <Select
        title={props.label}
        value={shown()}
        options={options()}
        placeholder={props.none ?? ""}
        onChange={(value) => props.onChange(value === "" || value === props.fallback ? undefined : value)}
      />
    </Field>
  )
}

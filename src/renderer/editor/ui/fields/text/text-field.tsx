/*
 * Reports its text on the input's change event and not at each letter. Enter takes the focus away,
 * which ends the typing and brings that event about if the text was edited.
 */
import { Field } from "../field"
import { TextBox } from "./text-box"

/** A text as it is typed; an empty one is absent. */
export function TextField(props: {
  label: string
  value: string | undefined
  onChange: (value: string | undefined) => void
  placeholder?: string
}) {
  return (
    <Field label={props.label}>
      <TextBox
        label={props.label}
        value={props.value ?? ""}
        placeholder={props.placeholder}
        onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.blur()}
        onChange={({ currentTarget }) => props.onChange(currentTarget.value || undefined)}
      />
    </Field>
  )
}

import styles from "./text-area.module.css"

/** Several lines of text. `onInput` hears each letter, `onChange` what is left once the person leaves them. */
export function TextArea(props: {
  label: string
  value: string
  rows: number
  onInput?: (text: string) => void
  onChange?: (text: string) => void
  placeholder?: string
  isCode?: boolean
}) {
  return (
    <textarea
      class={styles.area}
      data-code={props.isCode ? "" : undefined}
      aria-label={props.label}
      spellcheck={!props.isCode}
      rows={props.rows}
      value={props.value}
      placeholder={props.placeholder}
      onInput={({ currentTarget }) => props.onInput?.(currentTarget.value)}
      onChange={({ currentTarget }) => props.onChange?.(currentTarget.value)}
    />
  )
}

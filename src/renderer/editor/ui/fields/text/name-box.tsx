import { onCleanup } from "solid-js"
import { takeEscape } from "../../escape"
import { TextBox } from "./text-box"

/**
 * A name that can be typed over. Another one is heard of once the person leaves it; where it isn't taken the old one
 * shows again, as Escape has it.
 */
export function NameBox(props: {
  label: string
  name: string
  maxLength: number
  /** Tells whether the name is taken. */
  onRename: (name: string) => boolean | Promise<boolean>
  onInput?: (typed: string) => void
}) {
  let release: (() => void) | undefined
  onCleanup(() => release?.())

  async function leave(field: HTMLInputElement): Promise<void> {
    release?.()
    const typed = field.value.trim()
    if (typed === props.name || !(await props.onRename(typed))) field.value = props.name
  }

  return (
    <TextBox
      label={props.label}
      maxLength={props.maxLength}
      value={props.name}
      onFocus={({ currentTarget: field }) => {
        release = takeEscape(() => {
          field.value = props.name
          field.blur()
        })
      }}
      onInput={({ currentTarget }) => props.onInput?.(currentTarget.value)}
      onBlur={({ currentTarget }) => leave(currentTarget)}
      on:keydown={(event) => {
        if (event.key !== "Enter") return
        // In a form it would send that, too.
        event.preventDefault()
        ;(event.target as HTMLElement).blur()
      }}
    />
  )
}

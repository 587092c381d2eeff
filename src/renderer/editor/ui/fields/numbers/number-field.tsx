/*
 * Edits one number by typing, arrow keys or a drag, each reporting through onChange while the
 * owner keeps the value. Typed text is read and clamped once the box's change event fires, and an
 * arrow key reports a single step. A drag calls begin, reports a value with each move, and ends in
 * commit or cancel, so whoever provides the gestures can count the run as one change.
 */
import { createContext, useContext } from "solid-js"
import { type Drag, dragOrClick, keepPointer } from "../../pointer-drag"
import { Field } from "../field"
import { type KeyCtl, KeyToggle } from "../key-toggle"
import { TextBox } from "../text/text-box"
import { clampNumber, countable, numberText, readNumber, scrubbed } from "./number"
import styles from "./number-field.module.css"

/** What fields say of a drag that changes a value many times and counts as one change. */
export interface Gestures {
  begin: () => void
  commit: () => void
  cancel: () => void
}

/** Given once for all fields of a panel. */
export const FieldGestures = createContext<Gestures>({ begin() {}, commit() {}, cancel() {} })

interface NumberFieldProps {
  label: string
  value: unknown
  onChange: (value: number | undefined) => void
  step?: number
  min?: number
  max?: number
  placeholder?: string
  unit?: string
  keyCtl?: KeyCtl
}

/** A number to type, to step with the arrow keys, or to drag by its label. */
export function NumberField(props: NumberFieldProps) {
  const gestures = useContext(FieldGestures)
  const step = () => props.step ?? 1

  function scrub(press: PointerEvent & { currentTarget: Element }): void {
    // Read once at the press: moves count from here, so rounding does not add up from one to the
    // next. A value that can't be counted can't be dragged.
    const start = countable(props.value)
    if (press.button !== 0 || start === undefined) return
    press.preventDefault()
    keepPointer(press)
    const begin = (): Drag => {
      gestures.begin()
      let last = start
      return {
        move({ clientX, shiftKey }) {
          // Shift applies to the whole distance since the press, not just to the part moved while
          // it is held.
          last = scrubbed(start, clientX - press.clientX, step() * (shiftKey ? 10 : 1), props)
          props.onChange(last)
        },
        // A drag from 17 over 22 back to 17 has changed nothing, so it is cancelled rather than
        // kept as a change.
        drop: () => (last === start ? gestures.cancel() : gestures.commit()),
        cancel: gestures.cancel,
      }
    }
    dragOrClick(press, begin, undefined, "x")
  }

  function commit(input: HTMLInputElement): void {
    const typed = readNumber(input.value)
    // Has to be asked first: readNumber gives undefined for an empty text as well as for "abc",
    // but only the empty one takes the value off.
    if (input.value.trim() === "") props.onChange(undefined)
    else if (typed !== undefined) props.onChange(clampNumber(typed, props))
    // Where nothing changed, or less than was typed, the value itself shows again.
    input.value = numberText(props.value)
  }

  function press(event: KeyboardEvent & { currentTarget: HTMLInputElement }): void {
    // Leaving the box makes the browser fire change for edited text, which runs commit.
    if (event.key === "Enter") event.currentTarget.blur()
    const by = { ArrowUp: 1, ArrowDown: -1 }[event.key]
    if (!by) return
    // Otherwise the caret would jump to the start or end of the text.
    event.preventDefault()
    const value = countable(props.value)
    if (value === undefined) return
    props.onChange(clampNumber(value + by * step() * (event.shiftKey ? 10 : 1), props))
    // The owner has answered by now, so this shows the value it holds, even where clamping left it
    // as it was.
    event.currentTarget.value = numberText(props.value)
  }

  return (
    <Field
      label={props.label}
      labelProps={{ class: styles.scrub, onPointerDown: scrub }}
      after={<KeyToggle keyCtl={props.keyCtl} />}
    >
      <TextBox
        class={styles.box}
        label={props.label}
        inputMode="decimal"
        unit={props.unit}
        value={numberText(props.value)}
        placeholder={props.placeholder}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onKeyDown={press}
        onChange={({ currentTarget }) => commit(currentTarget)}
      />
    </Field>
  )
}

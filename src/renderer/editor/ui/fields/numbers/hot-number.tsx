import { createSignal, onMount, Show } from "solid-js"
import { clamp, round } from "../../../../../shared/numbers"
import { dragOrClick, keepPointer } from "../../pointer-drag"
import { setOnce, type ValueGesture } from "../value-gesture"
import styles from "./hot-number.module.css"
import { typedNumber } from "./number"

interface HotNumberProps {
  label: string
  value: number
  /** Takes hold of the value, for a drag or for what was typed. */
  begin: () => ValueGesture<number>
  decimals?: number
  /** Stands right behind the number, with a blank of its own where it has one. */
  unit?: string
  /** Stands in place of the number, for one that people write in another way. */
  text?: string
  /** What a pixel of the drag changes. */
  step?: number
  min?: number
  max?: number
  /** Why it can't be changed now. */
  refusal?: string
  class?: string
}

/** A number to drag sideways, or to click and type. */
export function HotNumber(props: HotNumberProps) {
  const [isTyping, setTyping] = createSignal(false)
  const decimals = () => props.decimals ?? 1
  const number = () => numberWith(props.value, decimals())
  const text = () => props.text ?? number() + (props.unit ?? "")
  const within = (value: number) => clamp(value, props.min ?? -Infinity, props.max ?? Infinity)

  function drag(press: PointerEvent & { currentTarget: Element }): void {
    if (press.button !== 0 || props.refusal) return
    press.preventDefault()
    keepPointer(press)
    const from = props.value
    let last = from
    const begin = () => {
      const gesture = props.begin()
      return {
        move({ clientX, shiftKey }: PointerEvent) {
          const by = (clientX - press.clientX) * (props.step ?? 1) * (shiftKey ? 10 : 1)
          last = by === 0 ? from : within(round(from + by, decimals()))
          gesture.set(last)
        },
        drop: () => (last === from ? gesture.cancel() : gesture.done()),
        cancel: gesture.cancel,
      }
    }
    dragOrClick(press, begin, () => setTyping(true), "x")
  }

  return (
    <Show
      when={isTyping()}
      fallback={
        <button
          type="button"
          class={`${styles.number} ${props.class ?? ""}`}
          aria-label={`${props.label}, ${text()}`}
          aria-disabled={props.refusal !== undefined}
          data-tip={props.refusal}
          on:pointerdown={drag}
          // By key: a press with the pointer ends before its click.
          on:click={({ detail }) => detail === 0 && !props.refusal && setTyping(true)}
        >
          {text()}
        </button>
      }
    >
      <Typed
        label={props.label}
        opened={number()}
        onEnd={(typed) => {
          setTyping(false)
          if (typed !== undefined && within(typed) !== props.value) setOnce(props.begin, within(typed))
        }}
      />
    </Show>
  )
}

/** Keeps what it opened with: a value that moves as the film plays would write over what is typed. */
function Typed({ label, opened, onEnd }: { label: string; opened: string; onEnd: (typed?: number) => void }) {
  let field!: HTMLInputElement
  let hasEnded = false
  function end(typed?: number): void {
    // Taking the field away takes the focus from it, too.
    if (hasEnded) return
    hasEnded = true
    onEnd(typed)
  }
  onMount(() => {
    field.focus()
    field.select()
  })
  return (
    <input
      ref={field}
      class={styles.field}
      inputMode="decimal"
      aria-label={label}
      value={opened}
      on:keydown={(event) => {
        event.stopPropagation()
        if (event.key === "Enter") end(typedNumber(field.value, opened))
        if (event.key === "Escape") end()
      }}
      on:blur={() => end(typedNumber(field.value, opened))}
    />
  )
}

/** Without a minus before what rounds to nothing. */
const numberWith = (value: number, decimals: number) => value.toFixed(decimals).replace(/^-(?=[0.]+$)/, "")

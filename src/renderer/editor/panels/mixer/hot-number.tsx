/*
 * Shows a level as a button that is dragged sideways or clicked to type a value in its place. A
 * press stays undecided until the pointer has moved far enough to begin a gesture on the control;
 * a release before that swaps the button for a text field. The field hands back its text on blur,
 * and text that isn't a finite number leaves the level alone.
 */
import { createSignal, onMount, Show } from "solid-js"
import { round } from "../../../../shared/numbers"
import { FADER_MIN_DB } from "../../lanes/mix/fader"
import { track } from "../../ui/pointer-drag"
import styles from "./hot-number.module.css"
import { type LevelControl, type LevelGesture, setLevel } from "./levels"

/** A shorter drag is a click. */
const SLACK_PX = 3

interface HotNumberProps {
  control: LevelControl
  label: string
  /** What a pixel of the drag changes. */
  step: number
  text: (value: number) => string
}

/** A value to drag sideways, or to click and type. */
export function HotNumber(props: HotNumberProps) {
  const { control } = props
  const [isTyping, setTyping] = createSignal(false)

  function press(press: PointerEvent): void {
    if (press.button !== 0 || control.refusal()) return
    press.preventDefault()
    // Adding pixels to minus infinity would never move it, so such a level is dragged from the
    // fader's least value.
    const from = Number.isFinite(control.value()) ? control.value() : FADER_MIN_DB
    let gesture: LevelGesture | undefined
    track(
      ({ clientX }) => {
        const dx = clientX - press.clientX
        // The slack holds only until the gesture begins, so a drag can return to where it started.
        // With a step of 0.1, 20 pixels to the right turn -6 into -4.
        if (!gesture && Math.abs(dx) < SLACK_PX) return
        gesture ??= control.begin()
        gesture.set(round(from + dx * props.step, 1))
      },
      () => (gesture ? gesture.done() : setTyping(true)),
      () => gesture?.cancel(),
    )
  }

  function take(typed: string): void {
    setTyping(false)
    const value = Number(typed)
    // Number("") is 0, so blank text has to be ruled out by itself.
    if (typed.trim() !== "" && Number.isFinite(value)) setLevel(control, value)
  }

  return (
    <Show when={isTyping()} fallback={<Shown {...props} press={press} />}>
      <TypedNumber label={props.label} value={control.value()} take={take} leave={() => setTyping(false)} />
    </Show>
  )
}

function Shown(props: HotNumberProps & { press: (event: PointerEvent) => void }) {
  const text = () => props.text(props.control.value())
  return (
    <button
      type="button"
      class={styles.number}
      tabIndex={-1}
      aria-label={`${props.label}, ${text()}`}
      aria-disabled={props.control.refusal() !== undefined}
      data-tip={props.control.refusal()}
      on:pointerdown={props.press}
    >
      {text()}
    </button>
  )
}

/** Starts with the value as it was then: one that moves as the film plays would write over what is typed. */
function TypedNumber(props: { label: string; value: number; take: (text: string) => void; leave: () => void }) {
  const { value } = props
  let field!: HTMLInputElement
  let isLeft = false
  onMount(() => {
    field.focus()
    field.select()
  })
  return (
    <input
      ref={field}
      class={styles.field}
      inputMode="decimal"
      aria-label={props.label}
      value={Number.isFinite(value) ? value.toFixed(1) : ""}
      on:keydown={(event) => {
        event.stopPropagation()
        if (event.key === "Enter") field.blur()
        if (event.key !== "Escape") return
        // Set before leaving, since taking a focused field off the page can blur it, and that
        // would take the abandoned text.
        isLeft = true
        props.leave()
      }}
      on:blur={() => {
        if (!isLeft) props.take(field.value)
      }}
    />
  )
}

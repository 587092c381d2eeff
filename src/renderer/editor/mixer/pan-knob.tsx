/*
 * Draws a dial for a pan level and turns drags, arrow keys and a double-click into new values of
 * the control it is given. A drag opens one gesture and feeds it until the pointer tracking ends
 * or is cancelled, while a key or a double-click goes through `setLevel`. The needle and the
 * slider's value are read back from the control.
 */
import { PAN_MAX, PAN_MIN } from "../../../shared/export/pan"
import { clamp } from "../../../shared/numbers"
import { track } from "../ui/pointer-drag"
import { type LevelControl, setLevel } from "./levels"
import styles from "./pan-knob.module.css"

/** How far it turns to either side. */
const SWEEP_DEG = 135

const limited = (pan: number) => clamp(pan, PAN_MIN, PAN_MAX)

/** Where between left and right something is heard. */
export function PanKnob(props: { control: LevelControl; label: string }) {
  const { control } = props
  const isOff = () => control.refusal() !== undefined

  function drag(press: PointerEvent): void {
    if (press.button !== 0 || isOff()) return
    const gesture = control.begin()
    let pan = control.value()
    let [x, y] = [press.clientX, press.clientY]
    track(
      ({ clientX, clientY }) => {
        // Right and up both raise the pan: from 10, a move of 5 right and 3 up gives 18. Limiting
        // at each move lets the knob turn back at once after the pointer has run past an end.
        pan = limited(pan + (clientX - x) - (clientY - y))
        ;[x, y] = [clientX, clientY]
        // Only the rounded value goes out; `pan` keeps its fraction for the next move.
        gesture.set(Math.round(pan))
      },
      gesture.done,
      gesture.cancel,
    )
  }

  function step(event: KeyboardEvent): void {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    // Other keys pass on untouched.
    if (!by) return
    event.preventDefault()
    event.stopPropagation()
    setLevel(control, limited(control.value() + by))
  }

  return (
    <div class={styles.pan}>
      <span aria-hidden="true">L</span>
      <div
        class={styles.knob}
        role="slider"
        tabIndex={isOff() ? -1 : 0}
        aria-label={props.label}
        aria-valuemin={PAN_MIN}
        aria-valuemax={PAN_MAX}
        aria-valuenow={Math.round(control.value())}
        aria-disabled={isOff()}
        data-tip={control.refusal() ?? `${props.label}: drag; double-click to centre`}
        on:pointerdown={drag}
        on:dblclick={() => setLevel(control, 0)}
        on:keydown={step}
      >
        <svg width="38" height="38" viewBox="-19 -19 38 38" aria-hidden="true">
          <circle r="15" />
          <path d="M0 0V-14" transform={`rotate(${(control.value() / PAN_MAX) * SWEEP_DEG})`} />
        </svg>
      </div>
      <span aria-hidden="true">R</span>
    </div>
  )
}

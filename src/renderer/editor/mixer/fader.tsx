/*
 * Draws a vertical volume slider and turns drags, arrow keys and double-clicks into changes of a
 * LevelControl. A drag holds one gesture open from press to release and feeds it values, while a
 * key or a double-click goes through setLevel as a whole change. The cap's place is read back from
 * the control, so it follows changes made elsewhere, too.
 */
import { createSignal, For } from "solid-js"
import { round } from "../../../shared/numbers"
import { dbToPos, FADER_MAX_DB, FADER_MIN_DB, levelText, posToDb } from "../lanes/mix/fader"
import { createElementSize } from "../ui/element-size"
import { track } from "../ui/pointer-drag"
import styles from "./fader.module.css"
import { type LevelControl, setLevel } from "./levels"

/** With the platform's modifier held, a drag goes a tenth as far. */
const FINE = 0.1
const ARROW_DB = 0.5

/** A lower strip has room for few marks beside its fader and its meter. */
export const TALL_H = 150
/**
 * Marks in dB from top to bottom, placed by dbToPos like the cap, so both agree on where a level
 * stands.
 */
const FADER_SCALE = [FADER_MAX_DB, 6, 0, -6, -12, -20, -30, -40, FADER_MIN_DB]
const SHORT_SCALE = [FADER_MAX_DB, 0, -12, -30, FADER_MIN_DB]

/** A volume, by the height of its cap. */
export function Fader(props: { control: LevelControl; label: string }) {
  const { control } = props
  const [isHeld, setHeld] = createSignal(false)
  let rail!: HTMLDivElement
  const room = createElementSize(() => rail, { width: 0, height: 200 })
  const railH = () => room().height
  // Silence is -Infinity, which has no place on the rail and can't be stepped from, so it counts
  // as the lowest mark.
  const db = () => Math.max(FADER_MIN_DB, control.value())
  const scale = () => (railH() > TALL_H ? FADER_SCALE : SHORT_SCALE)

  function drag(press: PointerEvent): void {
    // A refused control must not begin a gesture, since begin() doesn't ask for the refusal
    // itself.
    if (press.button !== 0 || control.refusal()) return
    const gesture = control.begin()
    // It may leave the rail: the pointer then has to come back first.
    let height = dbToPos(db())
    let y = press.clientY
    setHeld(true)
    // Wraps both ways a drag can finish, so the cap is let go after a cancel as well.
    const end = (finish: () => void) => () => {
      setHeld(false)
      finish()
    }
    track(
      ({ clientY, metaKey, ctrlKey }) => {
        // clientY grows downwards, hence the minus. On a rail of 200 px, 20 px upwards add 0.1 of
        // its height, or 0.01 with the modifier. Counting from the last move keeps the cap from
        // jumping when the modifier changes halfway.
        height -= ((clientY - y) * (metaKey || ctrlKey ? FINE : 1)) / railH()
        y = clientY
        gesture.set(round(posToDb(height), 1))
      },
      end(gesture.done),
      end(gesture.cancel),
    )
  }

  function step(event: KeyboardEvent): void {
    const by = { ArrowUp: ARROW_DB, ArrowDown: -ARROW_DB }[event.key]
    // Other keys pass on untouched.
    if (!by) return
    event.preventDefault()
    event.stopPropagation()
    setLevel(control, db() + by)
  }

  return (
    <div class={styles.fader}>
      <div class={styles.scale} aria-hidden="true">
        <small>dB</small>
        <For each={scale()}>
          {(db) => <span style={{ bottom: `${dbToPos(db) * 100}%` }}>{levelText(db).replace(".0", "")}</span>}
        </For>
      </div>
      <div ref={rail} class={styles.rail}>
        <div
          class={styles.cap}
          role="slider"
          tabIndex={0}
          aria-label={props.label}
          aria-orientation="vertical"
          aria-valuemin={FADER_MIN_DB}
          aria-valuemax={FADER_MAX_DB}
          aria-valuenow={round(db(), 1)}
          aria-valuetext={`${levelText(db())} dB`}
          aria-disabled={control.refusal() !== undefined}
          data-held={isHeld() ? "" : undefined}
          data-tip={control.refusal() ?? `${props.label}: drag; double-click for 0 dB`}
          style={{ bottom: `${dbToPos(db()) * 100}%` }}
          on:pointerdown={drag}
          on:dblclick={() => setLevel(control, 0)}
          on:keydown={step}
        />
      </div>
    </div>
  )
}

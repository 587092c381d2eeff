/*
 * Shows one number of the grade as a track with a knob, a number field and a keyframe toggle. The
 * value is read from the grading, and both the track and the field change it through the same
 * `begin`, so they round alike and name the same step of history. A double click on the track
 * sends undefined for the prop instead of a number.
 */
import { type GradeNumber, gradeNumber } from "../../../../../runtime/grade/numbers"
import { clamp, round } from "../../../../../shared/numbers"
import { KeyToggle } from "../../../ui/fields/key-toggle"
import { HotNumber } from "../../../ui/fields/numbers/hot-number"
import { slideValue, type ValueGesture } from "../../../ui/fields/value-gesture"
import type { Grading } from "../grading"
import styles from "./controls.module.css"

/** One number of the grade: to slide, to drag or to type. */
export function GradeSlider(props: { grading: Grading; number: GradeNumber }) {
  const { grading, number } = props
  const { prop, label, min, max, decimals } = number
  const value = () => gradeNumber(grading.props(), prop)
  // With a range of -100 to 100, a value of 50 gives 150 / 200 = 0.75. The clamp keeps the knob on
  // the track when the value is out of range.
  const share = () => clamp((value() - min) / (max - min), 0, 1)
  let track!: HTMLDivElement

  function begin(): ValueGesture<number> {
    const { set, ...end } = grading.begin(`Set ${label}`)
    return { ...end, set: (value) => set({ [prop]: round(value, decimals) }) }
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    event.preventDefault()
    const { left, width } = track.getBoundingClientRect()
    // On a track 200 pixels wide, a press 150 pixels in gives -100 + 0.75 * 200 = 50 for that
    // range.
    const valueAt = ({ clientX }: PointerEvent) =>
      min + clamp((clientX - left) / Math.max(1, width), 0, 1) * (max - min)
    slideValue(event, begin, valueAt)
  }

  return (
    <div class={styles.row}>
      <span class={styles.name}>
        <span class={styles.label}>{label}</span>
        <KeyToggle keyCtl={grading.keys(prop)} />
      </span>
      <div
        class={styles.hit}
        aria-hidden="true"
        on:pointerdown={press}
        on:dblclick={() => grading.set({ [prop]: undefined }, `Reset ${label}`)}
      >
        <div ref={track} class={styles.track} data-gradient={number.gradient} />
        <i class={styles.knob} style={{ left: `calc(4px + ${share()} * (100% - 8px))` }} />
      </div>
      <span class={styles.number}>
        <HotNumber
          label={label}
          value={value()}
          begin={begin}
          decimals={decimals}
          step={(max - min) / 300}
          min={min}
          max={max}
        />
      </span>
    </div>
  )
}

import { FADER_MAX_DB, FADER_MIN_DB, levelText } from "../../lanes/mix/fader"
import { mixLevel, setLevel } from "../../mixer/levels"
import type { EditorProject } from "../../project/editor-project"
import { track } from "../../ui/pointer-drag"
import styles from "./mix-row.module.css"

const DB_PER_PX = 0.1
const KEY_STEP_DB = 0.5

/** The volume of the whole scene. */
export function MixRow(props: { project: EditorProject }) {
  const mix = mixLevel(props.project)

  function drag(press: PointerEvent): void {
    if (press.button !== 0 || mix.refusal()) return
    const first = mix.value()
    const { set, done, cancel } = mix.begin()
    track(({ clientX }) => set(first + (clientX - press.clientX) * DB_PER_PX), done, cancel)
  }

  function step(event: KeyboardEvent): void {
    const by = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[event.key]
    if (!by) return
    event.preventDefault()
    event.stopPropagation()
    setLevel(mix, mix.value() + by * KEY_STEP_DB)
  }

  return (
    <div class={styles.mix}>
      <span>Mix</span>
      <div
        class={styles.value}
        role="slider"
        tabIndex={0}
        aria-label="Mix volume in dB"
        aria-valuenow={mix.value()}
        aria-valuemin={FADER_MIN_DB}
        aria-valuemax={FADER_MAX_DB}
        data-tip="Scene volume in dB: drag to change"
        on:pointerdown={drag}
        on:keydown={step}
      >
        {levelText(mix.value())}
      </div>
    </div>
  )
}

import { clamp, round } from "../../../../shared/numbers"
import { dbText, FADER_MAX_DB, FADER_MIN_DB } from "../../lanes/mix/fader"
import { track } from "../../ui/pointer-drag"
import type { Timeline } from "../timeline"
import styles from "./mix-row.module.css"

const DB_PER_PX = 0.1
const KEY_STEP_DB = 0.5

/** The volume of the whole scene. */
export function MixRow(props: { timeline: Timeline }) {
  const { project } = props.timeline
  const volume = () => {
    const scene = project.scene()
    if (!scene) return 0
    project.follow(scene)
    return typeof scene.props.volume === "number" ? scene.props.volume : 0
  }
  const limited = (db: number) => clamp(round(db, 1), FADER_MIN_DB, FADER_MAX_DB)
  const written = (db: number) => ({ volume: db === 0 ? undefined : db })

  function drag(press: PointerEvent): void {
    const { source } = project.scene() ?? {}
    if (press.button !== 0 || !source) return
    const first = volume()
    const gesture = project.begin()
    let db = first
    track(
      ({ clientX }) => {
        db = limited(first + (clientX - press.clientX) * DB_PER_PX)
        gesture.change([{ kind: "set", source, props: written(db) }])
      },
      () => void (db === first ? gesture.cancel() : gesture.commit("Change volume")),
      () => gesture.cancel(),
    )
  }

  function step(event: KeyboardEvent): void {
    const by = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[event.key]
    const scene = project.scene()
    if (!by || !scene) return
    event.preventDefault()
    event.stopPropagation()
    void project.setProps(scene, written(limited(volume() + by * KEY_STEP_DB)), "mix")
  }

  return (
    <div class={styles.mix}>
      <span>Mix</span>
      <div
        class={styles.value}
        role="slider"
        tabIndex={0}
        aria-label="Mix volume in dB"
        aria-valuenow={volume()}
        aria-valuemin={FADER_MIN_DB}
        aria-valuemax={FADER_MAX_DB}
        data-tip="Scene volume in dB: drag to change"
        on:pointerdown={drag}
        on:keydown={step}
      >
        {dbText(volume()).replace(/ dB$|^\+/g, "")}
      </div>
    </div>
  )
}

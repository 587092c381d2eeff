/*
 * Draws how fast a row's value changes, as a curve around a middle line that stands for no change.
 * The speeds come from the same samples as the value graph and are scaled by a top that follows
 * from them, so the curve is redrawn when the row or the lane changes.
 */
import { createMemo } from "solid-js"
import { pathOf, velocities, velocityTop } from "../../../lanes/keyframes/curves"
import type { EffectControls } from "../effect-controls"
import type { Row } from "../shown-clip"
import styles from "./graphs.module.css"
import { samplesOf } from "./samples"

/** Of the plot, within the height of the graph. */
const [TOP, HEIGHT] = [2, 58]
const MIDDLE = TOP + HEIGHT / 2

/** How fast the value changes, up and down. */
export function VelocityGraph(props: { panel: EffectControls; row: Row }) {
  const { laneWidth, localOf } = props.panel
  const speeds = createMemo(() => {
    const samples = samplesOf(props.panel, props.row)
    // The seconds between two samples: 10 s of source in 101 samples makes 0.1 s.
    return velocities(samples, (localOf(1) - localOf(0)) / (samples.length - 1))
  })
  // Gaps are left out, since a single NaN could spoil the top.
  const top = () => velocityTop(speeds().filter(Number.isFinite))
  const curve = () => {
    const step = laneWidth() / speeds().length
    // The top speed is at 31 - 29 = 2, the upper edge of the plot, and the same speed downwards at
    // 60. Each speed is drawn halfway between the two samples that it lies between.
    const yOf = (speed: number) => MIDDLE - ((speed / top()) * HEIGHT) / 2
    return pathOf(
      speeds().flatMap((speed, i) => (Number.isFinite(speed) ? [[(i + 0.5) * step, yOf(speed)] as const] : [])),
    )
  }
  return (
    <div class={styles.graph}>
      <div class={styles.list}>
        <span>Velocity</span>
        <output>{top().toFixed(1)}/s</output>
      </div>
      <svg class={styles.plot} height={64} role="img" aria-label={`Velocity of ${props.row.param.def.label}`}>
        <rect class={styles.well} y={TOP} height={HEIGHT} />
        <path class={styles.grid} d={`M0 ${MIDDLE}h${laneWidth()}`} />
        <path class={styles.curve} d={curve()} />
      </svg>
    </div>
  )
}

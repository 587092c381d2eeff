import { createMemo, For } from "solid-js"
import type { Timeline } from "../timeline"
import { rampPoints } from "./fade-handles"
import styles from "./level-curve.module.css"
import { type DrawnClip, linePoints, type Point } from "./volume-line"

interface LevelCurveProps {
  timeline: Timeline
  clip: DrawnClip
  /** When the clip starts in the scene. */
  start: number
  onPress(press: PointerEvent): void
}

/** The line across a clip whose level changes, and what its fades take away. */
export function LevelCurve(props: LevelCurveProps) {
  const { timeline } = props
  /** As far as the clip is drawn. While somebody zooms, it is stretched. */
  const line = createMemo<string>((last) => {
    if (last && timeline.viewport.isZooming()) return last
    const { from, to } = timeline.viewport.drawn()
    const x = (time: number) => (time - props.start) * timeline.viewport.zoom()
    return pointsText(linePoints(props.clip, Math.max(0, x(from)), Math.min(props.clip.width, x(to))))
  }, "")

  return (
    <svg
      class={styles.curve}
      viewBox={`0 0 ${props.clip.width} ${props.clip.bodyH}`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <polyline class={styles.shade} points={line()} />
      <polyline class={styles.line} points={line()} />
      <polyline class={styles.hold} points={line()} on:pointerdown={(press) => props.onPress(press)} />
      <For each={["in", "out"] as const}>
        {(phase) => <polygon class={styles.ramp} points={pointsText(rampPoints(props.clip, phase))} />}
      </For>
    </svg>
  )
}

const pointsText = (points: readonly Point[]) => points.map(([x, y]) => `${x.toFixed(1)},${y.toFixed(1)}`).join(" ")

import { createMemo, For } from "solid-js"
import type { Viewport } from "../state/viewport"
import { rampPoints } from "./fade-handles"
import styles from "./level-curve.module.css"
import { type DrawnClip, linePoints, type Point } from "./volume-line"

interface LevelCurveProps {
  viewport: Viewport
  clip: DrawnClip
  /** When the clip starts in the scene. */
  start: number
  onPress(press: PointerEvent): void
}

/** The line across a clip whose level changes, and what its fades take away. */
export function LevelCurve(props: LevelCurveProps) {
  const { viewport } = props
  /** As far as the clip is drawn. While somebody zooms, it is stretched. */
  const line = createMemo<string>((last) => {
    if (last && viewport.isZooming()) return last
    const { from, to } = viewport.drawn()
    const x = (time: number) => (time - props.start) * viewport.zoom()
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

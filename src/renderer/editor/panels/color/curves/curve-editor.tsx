/*
 * Draws one curve of the grade as an SVG and lets the pointer change it. Points live in the range
 * 0 to 1 and are turned into pixels for drawing and hit tests, and back again for a drag. During a
 * drag the held points stand in for those of the grade, while each move is also written through
 * the gesture. Once it ends, the drawing follows the grade again.
 */
import { createMemo, createSignal, For, Show } from "solid-js"
import { CURVE_LABELS, type CurvePoints, curvePoints, type GradeCurve } from "../../../../../runtime/grade/curves"
import { clamp } from "../../../../../shared/numbers"
import { slideValue, type ValueGesture } from "../../../ui/fields/value-gesture"
import { dragOrClick } from "../../../ui/pointer-drag"
import type { Grading } from "../grading"
import styles from "./curve-editor.module.css"
import {
  type CurvePoint,
  curveLine,
  isPeriodic,
  isSideCurve,
  nearestPoint,
  roundPoint,
  shownPoints,
  withoutPoint,
  writtenCurve,
} from "./curve-rules"

/** Around the plot, so that a point at its edge is whole. */
const PAD = 5
const TALLEST = 420

/** One curve of the grade: a press takes hold of a point or makes a new one, a double click takes it away. */
export function CurveEditor(props: { grading: Grading; curve: GradeCurve; color: string }) {
  const { grading, curve } = props
  const label = CURVE_LABELS[curve]
  const [held, setHeld] = createSignal<{ points: CurvePoints; index: number }>()
  let graph!: SVGSVGElement

  const width = grading.plotWidth
  // At a width of 300 a side curve is 135 high and a tone curve 300; at 500 a tone curve stops at
  // 420.
  const height = () => Math.min(TALLEST, width() * (isSideCurve(curve) ? 0.45 : 1))
  const [across, up] = [() => width() - 2 * PAD, () => height() - 2 * PAD]
  // SVG counts y downwards, so a height of 1 lands at `PAD`, the top of the plot. `pointAt` is the
  // way back, and the two have to change together.
  const place = ([x, y]: CurvePoint): CurvePoint => [PAD + x * across(), PAD + (1 - clamp(y, 0, 1)) * up()]

  const points = createMemo(() => held()?.points ?? shownPoints(curve, curvePoints(grading.props(), curve)))
  const line = createMemo(() => {
    const heights = curveLine(curve, points())
    return heights.map((y, i) => place([i / (heights.length - 1), y]))
  })

  const pointer = ({ clientX, clientY }: MouseEvent): CurvePoint => {
    const { left, top } = graph.getBoundingClientRect()
    return [clientX - left, clientY - top]
  }
  const pointAt = (event: MouseEvent): CurvePoint => {
    const [x, y] = pointer(event)
    return roundPoint((x - PAD) / across(), 1 - (y - PAD) / up())
  }
  const hitPoint = (event: MouseEvent) => nearestPoint(points().map(place), ...pointer(event))

  /** Takes hold of a point, or of a new one. */
  function begin(index = points().length): ValueGesture<CurvePoint> {
    // A copy in the order of the list, which stays unsorted during the drag. So `index` still
    // means the held point when it passes a neighbour; only what is written gets sorted. By
    // default `index` is one past the end: with two points the new one becomes number 2.
    const moved = [...points()]
    const gesture = grading.begin(`Set ${label} Curve`)
    const end = (finish: () => void) => () => {
      finish()
      setHeld(undefined)
    }
    return {
      set(point) {
        moved[index] = point
        setHeld({ points: [...moved], index })
        gesture.set({ [curve]: writtenCurve(curve, moved) })
      },
      done: end(gesture.done),
      cancel: end(gesture.cancel),
    }
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    event.preventDefault()
    const index = hitPoint(event)
    // Beside all points but on the line, a new point begins with the press itself. The distance is
    // taken to the computed places of the line, not to the stretches between them.
    if (index === undefined && nearestPoint(line(), ...pointer(event)) !== undefined) {
      slideValue(event, begin, pointAt)
      return
    }
    dragOrClick(event, () => {
      // An undefined `index` takes the default of `begin`, so a drag from an empty place adds a
      // point too.
      const { set, done, cancel } = begin(index)
      return { move: (event) => set(pointAt(event)), drop: done, cancel }
    })
  }

  function takeAway(event: MouseEvent): void {
    const index = hitPoint(event)
    // Undefined means that the point must stay, while an empty list means that none is left.
    const left = index === undefined ? [] : withoutPoint(curve, points(), index)
    // A double click beside all points starts a tone curve over.
    if (!left || (index === undefined && isSideCurve(curve))) return
    // An empty tone curve counts as one that changes nothing, so undefined is set here and not an
    // empty list.
    grading.set({ [curve]: writtenCurve(curve, left) }, `Set ${label} Curve`)
  }

  const grid = () =>
    [1, 2, 3]
      .map((i) => `M${PAD} ${PAD + (up() * i) / 4}h${across()}M${PAD + (across() * i) / 4} ${PAD}v${up()}`)
      .join("")

  return (
    <div class={styles.curve} style={{ width: `${width()}px`, height: `${height()}px` }}>
      <Show when={isPeriodic(curve)}>
        <div class={styles.hues} />
      </Show>
      <svg
        ref={graph}
        role="img"
        aria-label={`${label} curve`}
        width={width()}
        height={height()}
        on:pointerdown={press}
        on:dblclick={takeAway}
      >
        <path class={styles.grid} d={grid()} />
        <polyline
          stroke={props.color}
          points={line()
            .map((at) => at.map((px) => px.toFixed(1)).join())
            .join(" ")}
        />
        <For each={points().map(place)}>
          {([x, y], i) => (
            <circle class={styles.point} cx={x} cy={y} r={4} fill={i() === held()?.index ? undefined : props.color} />
          )}
        </For>
      </svg>
    </div>
  )
}

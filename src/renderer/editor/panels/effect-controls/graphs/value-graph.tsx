/*
 * Draws a row's value over the clip's time and lets its keyframes and curve handles be dragged.
 * The samples, keyframes and handles together give a range, the range gives the scale, and every
 * point is placed by that scale and by its share of the lane. Presses go the other way: plot turns
 * the pointer back into time and value for the drag functions, which write the edits. Keyframes
 * hold values in units of the source, while the scale and the samples are in the units shown, so
 * the factor has to be applied exactly once on each way.
 */
import { createMemo, createSignal, For, Index, Show } from "solid-js"
import {
  fitRange,
  handlesOf,
  isOnLane,
  type KeyedRange,
  keyPoint,
  type Point,
  pathOf,
  widened,
} from "../../../lanes/keyframes/curves"
import { bezierOf } from "../../../ui/easing/easing-text"
import type { EffectControls } from "../effect-controls"
import { pickKey } from "../lane/drag-keys"
import { openKeyMenu } from "../lane/key-menu"
import type { Row } from "../shown-clip"
import { dragHandle, dragValue, type Plot } from "./drags"
import styles from "./graphs.module.css"
import { samplesOf } from "./samples"

/** Of the plot, within the height of the graph. */
const [TOP, HEIGHT] = [4, 102]

/** The value over the clip's time, with its keyframes and the handles of the curves between them. */
export function ValueGraph(props: { panel: EffectControls; row: Row }) {
  const { panel } = props
  const { project, laneWidth } = panel
  const [note, setNote] = createSignal<{ x: number; y: number; text: string }>()
  let graph!: SVGSVGElement

  const def = () => props.row.param.def
  const factor = createMemo(() => def().factor ?? 1)
  // Takes units of the source: with a factor of 100 and no decimals, 0.5 reads 50. What comes from
  // the scale is divided by the factor first.
  const text = (value: number) => (value * factor()).toFixed(def().decimals ?? 1)
  const keys = () => props.row.param.keys
  const samples = createMemo(() => samplesOf(panel, props.row))
  /** Of each curve between two keyframes: what can be pulled, and the keyframe that it hangs on. */
  const handles = createMemo(() =>
    keys().flatMap((key, i) => {
      const next = keys()[i + 1]
      // The last keyframe has no curve after it, and an easing may have no bezier. Neither gets
      // handles.
      const bezier = next && bezierOf(key.props.easing)
      if (!bezier) return []
      const [a, b] = [keyPoint(key), keyPoint(next)]
      const [first, second] = handlesOf(a, b, bezier)
      // The second handle hangs on the next keyframe, yet both carry this one, since its easing
      // holds the whole curve.
      return [
        { key, end: 0 as const, root: a, point: first },
        { key, end: 1 as const, root: b, point: second },
      ]
    }),
  )
  // The memo gets its own last result, undefined at first, and passes it on with a name for the
  // clip and row that the new range is of.
  const widest = createMemo<KeyedRange>((last) => {
    // A handle far above its curve would else lie on other rows, or beyond the panel.
    const points = [...keys().map(keyPoint), ...handles().map(({ point }) => point)]
    // Only these need the factor. The samples come with it applied.
    const values = points.map(({ value }) => value * factor())
    return widened(last, fitRange([...samples(), ...values], def()), `${panel.shown()?.clip.source}/${props.row.key}`)
  })
  /** All points go by it, and it seldom changes. */
  const scale = createMemo(() => widest().range, undefined, {
    // Each run may make a new range object, so the numbers are compared. Otherwise all points
    // would be placed again for the same scale.
    equals: (a, b) => a.low === b.low && a.high === b.high,
  })
  const yOf = (shown: number) => {
    const { low, high } = scale()
    // Upside down, as y grows downwards: in a range from 0 to 100, 25 is at 4 + 102 × 0.75 = 80.5.
    // A range of no height does not divide by zero.
    return TOP + HEIGHT * (1 - (shown - low) / Math.max(1e-9, high - low))
  }
  const placeOf = ({ time, value }: Point) => {
    const share = panel.shareOf(time)
    // Keyframes outside the lane, such as those in another part of a cut clip, are not shown, nor
    // are values that are no finite number.
    return { x: share * laneWidth(), y: yOf(value * factor()), isShown: isOnLane(share) && Number.isFinite(value) }
  }
  const curve = () => {
    // There is one sample more than there are steps: a lane of 200 pixels has 101 samples, 2
    // pixels apart.
    const step = laneWidth() / (samples().length - 1)
    // Each point keeps its own index, so those after a gap stay at their time.
    return pathOf(samples().flatMap((value, i) => (Number.isFinite(value) ? [[i * step, yOf(value)] as const] : [])))
  }

  /** Keeps the scale of now: one that grows during a drag would move the value under the pointer. */
  function plot(): Plot {
    const { low, high } = scale()
    const { left, top } = graph.getBoundingClientRect()
    // Undoes placeOf: a pointer 76.5 pixels below the top of the plot gives 1 - 76.5 / 102 = 0.25,
    // which is 25 in a range from 0 to 100, and the factor leads back to units of the source.
    return ({ clientX, clientY }) => ({
      time: panel.localOf((clientX - left) / laneWidth()),
      value: (low + (1 - (clientY - top - TOP) / HEIGHT) * (high - low)) / factor(),
    })
  }

  // Called without an event at the end of a drag, which takes the note away. The value is in units
  // of the source, as text expects.
  function tell(event?: PointerEvent, value = 0): void {
    const { left, top } = graph.getBoundingClientRect()
    setNote(event && { x: event.clientX - left, y: event.clientY - top - 10, text: text(value) })
  }

  return (
    <div class={styles.graph}>
      <div class={styles.list}>
        <span>Value</span>
        <output>{text(scale().high / factor())}</output>
        <output>{text(scale().low / factor())}</output>
      </div>
      <svg ref={graph} class={styles.plot} height={110} role="img" aria-label={`Value of ${def().label}`}>
        <rect class={styles.well} y={TOP} height={HEIGHT} />
        <path class={styles.grid} d={[1, 2, 3].map((i) => `M0 ${TOP + (HEIGHT * i) / 4}h${laneWidth()}`).join("")} />
        <path class={styles.curve} d={curve()} />
        <Index each={handles()}>
          {(handle) => {
            // Index keeps an element by its position and changes the handle under it, so both
            // places are functions that read it anew. The list is made anew with each change, and
            // elements tied to its objects would be replaced in the middle of a drag.
            const root = () => placeOf(handle().root)
            const at = () => placeOf(handle().point)
            return (
              <Show when={root().isShown && at().isShown}>
                <path class={styles.arm} d={`M${root().x} ${root().y}L${at().x} ${at().y}`} />
                <g
                  class={styles.handle}
                  transform={`translate(${at().x} ${at().y})`}
                  on:pointerdown={(press) => dragHandle(panel, props.row, press, handle(), plot())}
                >
                  <circle class={styles.reach} r={7} />
                  <circle r={3.5} />
                </g>
              </Show>
            )
          }}
        </Index>
        <For each={keys()}>
          {(key) => {
            // The mark stays for as long as its node is in the list, so a changed time or value
            // has to reach it through this memo.
            const at = createMemo(() => {
              project.picture.follow(key)
              return placeOf(keyPoint(key))
            })
            // Each press calls plot anew, so a drag starts from the scale that is drawn at that
            // moment.
            return (
              <Show when={at().isShown}>
                <g
                  class={styles.point}
                  data-selected={project.selection.isSelected(key.source) ? "" : undefined}
                  transform={`translate(${at().x} ${at().y})`}
                  on:pointerdown={(press) => dragValue(panel, props.row, press, key, plot(), tell)}
                  on:contextmenu={(event) => {
                    // Picked before the menu opens, because clearing and interpolation work on the
                    // selected keyframes.
                    pickKey(panel, key)
                    openKeyMenu(event)
                  }}
                >
                  <circle class={styles.reach} r={7} />
                  <circle r={4.5} />
                </g>
              </Show>
            )
          }}
        </For>
        <Show when={note()}>
          {(shown) => (
            // On the side where it has room.
            <text
              class={styles.note}
              x={shown().x + (shown().x > laneWidth() / 2 ? -8 : 8)}
              y={Math.max(12, shown().y)}
              text-anchor={shown().x > laneWidth() / 2 ? "end" : "start"}
            >
              {shown().text}
            </text>
          )}
        </Show>
      </svg>
    </div>
  )
}

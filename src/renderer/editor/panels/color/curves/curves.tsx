/*
 * Lays out the curves of the grade: one tone curve at a time, picked by a row of coloured radio
 * buttons, and below it the hue curves, all at once. The picked channel is an index kept in the
 * panel's state, and it selects both the curve and its colour, so `COLORS` must keep the order of
 * `TONE_CURVES`.
 */
import { For, Show } from "solid-js"
import { CURVE_LABELS, HUE_CURVES, TONE_CURVES } from "../../../../../runtime/grade/curves"
import { Heading } from "../controls/heading"
import type { Grading } from "../grading"
import { setToneChannel, toneChannel } from "../panel-state"
import { CurveEditor } from "./curve-editor"
import styles from "./curves.module.css"

/** Of the tone curves, in their order. */
const COLORS = ["#ffffff", "rgb(230, 70, 70)", "rgb(80, 200, 90)", "rgb(80, 130, 250)"]

export function Curves({ grading }: { grading: Grading }) {
  // `CurveEditor` reads its curve once, when it is made. `keyed` makes a new editor for another
  // channel; without it the old one would stay on its first curve.
  return (
    <>
      <Heading>RGB Curves</Heading>
      <div class={styles.channels} role="radiogroup" aria-label="Curve channel">
        <For each={TONE_CURVES}>
          {(curve, i) => (
            // biome-ignore lint/a11y/useSemanticElements: a plain radio button can't be a dot of its colour.
            <button
              type="button"
              role="radio"
              aria-checked={toneChannel() === i()}
              aria-label={CURVE_LABELS[curve]}
              data-tip={CURVE_LABELS[curve]}
              style={{ background: COLORS[i()] }}
              onClick={() => setToneChannel(i())}
            />
          )}
        </For>
      </div>
      <Show when={TONE_CURVES[toneChannel()]} keyed>
        {(curve) => <CurveEditor grading={grading} curve={curve} color={COLORS[toneChannel()]!} />}
      </Show>
      <Heading>Hue Saturation Curves</Heading>
      <For each={HUE_CURVES}>
        {(curve) => (
          <>
            <p class={styles.name}>{CURVE_LABELS[curve]}</p>
            <CurveEditor grading={grading} curve={curve} color="#ffffff" />
          </>
        )}
      </For>
    </>
  )
}

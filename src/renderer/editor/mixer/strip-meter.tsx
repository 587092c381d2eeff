/*
 * Draws the level of one sound point as two upright bars, each with a clip light on top, beside a
 * scale in dB. `runMeter` is given the point, the tick and `draw`, and hands back `redraw`, which
 * also runs when the measured height changes. The bars and the scale share `barShare`'s module and
 * the same offset from the top, so a change to one has to be made to the other.
 */
import { createEffect, For, on } from "solid-js"
import type { EditorProject } from "../project/editor-project"
import { createElementSize } from "../ui/element-size"
import type { Ballistics } from "../ui/meter/ballistics"
import { barShare, drawBar } from "../ui/meter/bar"
import { runMeter } from "../ui/meter/run-meter"
import { sharpContext } from "../ui/sharp-canvas"
import { TALL_H } from "./fader"
import styles from "./strip-meter.module.css"

const METER_W = 24
const BAR_GAP = 2
/**
 * Two bars and the gap fill the width: (24 - 2) / 2 = 11, so they start at 0 and 13.
 */
const BAR_W = (METER_W - BAR_GAP) / 2
/** What lights up over a bar once it clips. */
const LIGHT_H = 4
/**
 * The light's 4 pixels and 2 free ones put the bars at 6.
 */
const BAR_TOP = LIGHT_H + 2
const LIT = "#d8503f"
const UNLIT = "#303030"
const CLIPS_FROM_DB = -0.1

const LEVELS = [0, -6, -12, -18, -24, -30, -36, -42, -48, -54]
const SHORT_LEVELS = [0, -18, -36, -54]

/** The level of a lane or of the whole mix, as the Program monitor plays it. */
export function StripMeter(props: { project: EditorProject; point: string }) {
  const { playhead, playback } = props.project
  let canvas!: HTMLCanvasElement
  let box!: HTMLDivElement
  const room = createElementSize(() => box)
  const height = () => room().height

  function draw({ level, peak }: Ballistics): void {
    const ctx = sharpContext(canvas, METER_W, height())
    ctx.fillStyle = "#000"
    ctx.fillRect(0, 0, METER_W, height())
    for (const [i, db] of level.entries()) {
      const x = i * (BAR_W + BAR_GAP)
      // The light follows the peak, not the level: -0.1 lights it, -0.2 doesn't.
      ctx.fillStyle = peak[i]! >= CLIPS_FROM_DB ? LIT : UNLIT
      ctx.fillRect(x, 0, BAR_W, LIGHT_H)
      drawBar(ctx, { x, y: BAR_TOP, width: BAR_W, height: height() - BAR_TOP }, db, peak[i]!)
    }
  }

  const redraw = runMeter({
    point: () => props.point,
    // Live only at normal speed.
    isLive: () => playhead.playing() && playback.rate() === 1,
    tick: playhead.tick,
    draw,
  })
  createEffect(on(height, redraw))

  return (
    <div ref={box} class={styles.meter} aria-hidden="true">
      <canvas ref={canvas} />
      <For each={height() > TALL_H ? LEVELS : SHORT_LEVELS}>
        {(db) => <span style={{ top: `${BAR_TOP + (1 - barShare(db)) * (height() - BAR_TOP)}px` }}>{db}</span>}
      </For>
      <small>dB</small>
    </div>
  )
}

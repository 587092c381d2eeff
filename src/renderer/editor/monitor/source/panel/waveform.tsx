/*
 * Draws the open sound as a waveform across the panel, with the marked range and the playhead laid
 * over it. The peaks come from the project's clip files, and the canvas is drawn again when they,
 * the size or the duration change. The playhead is an element of its own, so playing moves it
 * without another drawing. A press or drag sets the source's time.
 */
import { createEffect, createMemo, Show } from "solid-js"
import type { Size } from "../../../../../runtime/draw/box"
import { clamp } from "../../../../../shared/numbers"
import type { EditorProject } from "../../../project/editor-project"
import { PEAKS_PER_SECOND, peakAmplitude, peaksOf } from "../../../project/media/clip-files"
import type { Sight } from "../../../project/media/reading-order"
import { createElementSize } from "../../../ui/element-size"
import { track } from "../../../ui/pointer-drag"
import { sharpContext } from "../../../ui/sharp-canvas"
import { hasMarks } from "../../marks/marks"
import { sourceOf } from "../source-monitor"
import styles from "./source-picture.module.css"

const WAVE = "#6fbf73"
const MIDDLE = "rgb(255 255 255 / 0.14)"
/** The share of the height that the loudest moment takes on each side of the middle. */
const REACH = 0.45

/** A sound from end to end; a press goes there. */
export function Waveform(props: { project: EditorProject }) {
  const { project } = props
  const source = sourceOf(project)
  let box!: HTMLDivElement
  const size = createElementSize(() => box)
  let canvas!: HTMLCanvasElement

  // Tells whoever reads the peaks whether this waveform still wants them: off the page, it is
  // gone.
  const sight: Sight = { by: props, where: () => (canvas.isConnected ? "seen" : "gone") }
  // Undefined stands for not there yet and null for a file without audio; the note below tells
  // them apart.
  const peaks = createMemo(() => {
    const [item, file] = [source.item(), source.file()]
    if (item?.kind !== "audio" || !file) return undefined
    return peaksOf(project, { src: item.path, url: file.url }, sight)
  })
  createEffect(() => {
    const { width, height } = size()
    // Before layout there is no width, and drawWave would divide by it.
    if (width === 0) return
    const ctx = sharpContext(canvas, width, height)
    ctx.fillStyle = MIDDLE
    ctx.fillRect(0, Math.floor(height / 2), width, 1)
    const bytes = peaks()?.bytes
    if (bytes) drawWave(ctx, { width, height }, bytes, source.duration())
  })

  // A place in percent of the sound: 3 seconds of 12 is 25%. The lower limit avoids dividing by
  // zero while there is no duration.
  const x = (time: number) => `${(time / Math.max(0.001, source.duration())) * 100}%`

  function scrub(press: PointerEvent): void {
    if (press.button !== 0) return
    const go = ({ clientX }: PointerEvent) => {
      // Measured at each move, since the box may shift or change size during a drag.
      const { left, width } = box.getBoundingClientRect()
      // A press 150 into a box 600 wide is a quarter: 3 seconds of 12, before snapping. Outside
      // the box the time stops at either end.
      source.setTime(source.snap((clamp(clientX - left, 0, width) / Math.max(1, width)) * source.duration()))
    }
    // The press itself already goes there, before any movement.
    go(press)
    track(go, () => {})
  }

  return (
    <div ref={box} class={styles.wave} on:pointerdown={scrub}>
      <Show when={hasMarks(source.marks())}>
        <div
          class={styles.range}
          style={{ left: x(source.range().start), width: x(source.range().end - source.range().start) }}
        />
      </Show>
      <canvas ref={canvas} aria-label="Waveform" />
      <div class={styles.playhead} style={{ left: x(source.time()) }} />
      <Show when={peaks() === undefined || peaks() === null}>
        <p class={styles.note}>{peaks() === null ? "(no audio)" : "Generating waveform..."}</p>
      </Show>
    </div>
  )
}

/** One bar for each pixel of the screen, as high as the loudest moment that it stands for. */
function drawWave(ctx: CanvasRenderingContext2D, { width, height }: Size, peaks: Uint8Array, duration: number): void {
  // Bars are counted in device pixels but placed in CSS pixels, so each is 1 / density wide.
  const density = ctx.canvas.width / width
  const perBar = (duration * PEAKS_PER_SECOND) / ctx.canvas.width
  ctx.fillStyle = WAVE
  ctx.beginPath()
  for (let bar = 0; bar < ctx.canvas.width; bar++) {
    const first = Math.floor(bar * perBar)
    // At 2.5 peaks a bar, bar 1 covers peaks 2 to 4. At 0.4, bar 3 would start and end at 1, so it
    // takes at least one peak and no bar comes out empty.
    const end = Math.max(first + 1, Math.floor((bar + 1) * perBar))
    let peak = 0
    // Past the last peak the value stays 0, so a duration longer than the peaks ends flat.
    for (let i = first; i < end && i < peaks.length; i++) if (peaks[i]! > peak) peak = peaks[i]!
    const reach = peakAmplitude(peak) * REACH * height
    // Quieter moments get no bar and leave the middle line to be seen.
    if (reach > 0.5) ctx.rect(bar / density, height / 2 - reach, 1 / density, reach * 2 + 1 / density)
  }
  // All bars are one path, filled in a single call.
  ctx.fill()
}

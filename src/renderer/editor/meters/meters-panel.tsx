/*
 * Shows the master's level as two bars on a canvas, with the scale, names, status and loudness
 * numbers placed over and around it as elements. The panel's size goes through meterParts, and
 * each part takes its place from that one layout. runMeter is given two callbacks: draw paints the
 * bars, and take keeps the numbers. Both the numbers and the meter depend on isLive, which holds
 * while the monitor that is heard plays at normal speed; when it ends, the numbers are cleared.
 */
import { type Accessor, createEffect, createMemo, createSignal, For, type JSX, on, Show } from "solid-js"
import type { Rect } from "../../../runtime/draw/box"
import type { Loudness } from "../../host/sound/meters/loudness"
import type { MeterReading } from "../../host/sound/meters/reading"
import { MASTER, previewMix } from "../../host/sound/preview-mix"
import { sourceOf } from "../monitor/source/source-monitor"
import type { EditorProject } from "../project/editor-project"
import { createElementSize } from "../ui/element-size"
import { type Ballistics, FLOOR_DB } from "../ui/meter/ballistics"
import { barPitch, drawBar } from "../ui/meter/bar"
import { runMeter } from "../ui/meter/run-meter"
import { sharpContext } from "../ui/sharp-canvas"
import { type Measure, meterParts, READOUT_FONT, SCALE_FONT } from "./meter-parts"
import styles from "./meters-panel.module.css"
import { isHotPeak, loudnessText, meterStatus, READOUT, type ReadoutRow } from "./readout"

const CHANNELS = 2
/** Numbers that change more often can't be read. */
const READOUT_MS = 100
/** A shorter silence is only the time between two readings. */
const QUIET_MS = 300

/** How loud it is what one hears. */
export function MetersPanel(props: { project: EditorProject }) {
  const { playing, rate, tick } = heardOf(props.project)
  const isLive = () => playing() && rate() === 1
  const { loudness, sounding, take } = createReadout(isLive)
  const status = () =>
    meterStatus({ works: previewMix.metersWork(), playing: playing(), rate: rate(), sounding: sounding() })
  // Without values each row shows "-", so old numbers don't stay beside a status that says why
  // nothing is heard.
  const values = () => (isLive() && previewMix.metersWork() ? loudness() : undefined)
  let panel!: HTMLElement
  const size = createElementSize(() => panel, { width: 116, height: 400 })
  let canvas!: HTMLCanvasElement
  const measure = createMeasure()
  const parts = createMemo(() => meterParts(size().width, size().height, CHANNELS, measure))

  // The canvas itself is placed at the area's corner, so the bars count from 0 here and not from
  // area.x.
  function draw({ level, peak }: Ballistics): void {
    const { width, height } = parts().area
    const ctx = sharpContext(canvas, width, height)
    const { bar, pitch } = barPitch(width, CHANNELS)
    for (const [i, db] of level.entries()) drawBar(ctx, { x: i * pitch, y: 0, width: bar, height }, db, peak[i]!)
  }

  const redraw = runMeter({ point: () => MASTER, isLive, tick, draw, onReading: take })
  // The bars are drawn to the layout's size, so a new layout needs a new drawing even when no
  // reading comes with it.
  createEffect(on(parts, redraw))

  return (
    <section
      ref={panel}
      class={styles.meters}
      aria-label="Audio meters"
      style={{ "--scale-font": `${SCALE_FONT}px`, "--readout-font": `${READOUT_FONT}px` }}
    >
      <div class={styles.well} style={{ height: `${parts().area.y + parts().area.height}px` }} />
      <canvas ref={canvas} style={at(parts().area)} />
      <Show when={status()}>
        {(text) => (
          <p role="status" class={styles.status} style={at(parts().area)}>
            {text()}
          </p>
        )}
      </Show>
      <For each={parts().scale}>
        {({ db, place }) => (
          <span class={styles.scale} style={at(place)}>
            {db}
          </span>
        )}
      </For>
      <Show when={parts().unit}>
        {(place) => (
          <span class={styles.scale} style={at(place())}>
            dB
          </span>
        )}
      </Show>
      <For each={parts().names}>
        {(place) => (
          <span class={styles.name} style={at(place)}>
            S
          </span>
        )}
      </For>
      <Show when={parts().readout}>
        {(readout) => (
          <dl class={styles.readout} style={at(readout().place)} aria-label={status() ?? spoken(values())}>
            <For each={READOUT}>{(row) => <Row row={row} values={values()} hasUnit={readout().hasUnits} />}</For>
          </dl>
        )}
      </Show>
    </section>
  )
}

interface Clock {
  playing: Accessor<boolean>
  rate: Accessor<number>
  tick: Accessor<unknown>
}

/** The clock of the monitor that plays. */
function heardOf(project: EditorProject): Clock {
  // Which clock counts is asked again at each call, so whoever reads these accessors follows a
  // switch between the monitors. While neither plays, the program's clock answers.
  const source = sourceOf(project)
  const program: Clock = { ...project.playhead, ...project.playback }
  const heard = () => (source.playing() ? source : program)
  return { playing: () => heard().playing(), rate: () => heard().rate(), tick: () => heard().tick() }
}

function Row(props: { row: ReadoutRow; values: Loudness | undefined; hasUnit: boolean }) {
  // A row is a constant entry of READOUT and may be taken out once; the values change and have to
  // be read through props.
  const { row } = props
  const value = () => props.values?.[row.value]
  return (
    <div data-tip={row.meaning} data-value={row.value}>
      <dt>{row.term}</dt>
      <dd data-hot={row.value === "truePeak" && isHotPeak(value()) ? "" : undefined}>
        {loudnessText(value())}
        {props.hasUnit ? ` ${row.unit}` : ""}
      </dd>
    </div>
  )
}

/**
 * Names the unit even where the panel has no room to show it. Without values it begins "M - LUFS,
 * S - LUFS".
 */
const spoken = (values: Loudness | undefined) =>
  READOUT.map(({ term, value, unit }) => `${term} ${loudnessText(values?.[value])} ${unit}`).join(", ")

/** The numbers of what is heard now: they go when it ends, so that none of them flashes up when something else begins. */
function createReadout(isLive: () => boolean) {
  const [loudness, setLoudness] = createSignal<Loudness>()
  const [sounding, setSounding] = createSignal(false)
  // With both times at -Infinity the first reading is shown at once, and silence at the start
  // doesn't count as sounding.
  let shownAt = -Infinity
  let heardAt = -Infinity

  createEffect(() => {
    if (isLive()) return
    setSounding(false)
    setLoudness(undefined)
  })

  return {
    loudness,
    sounding,
    // Peaks are looked at before the early return, so a short sound between two updates still
    // counts. One heard 50 ms after an update is 50 ms old at the next, 100 ms after the first,
    // and that is under QUIET_MS.
    take({ peaks, loudness }: MeterReading): void {
      const now = performance.now()
      if (peaks.some((db) => db > FLOOR_DB)) heardAt = now
      if (now - shownAt < READOUT_MS) return
      shownAt = now
      setSounding(now - heardAt < QUIET_MS)
      // A reading without loudness leaves the last numbers standing.
      if (loudness) setLoudness(loudness)
    },
  }
}

/** Sizes in the page's own faces. */
function createMeasure(): Measure {
  // Nothing is drawn on this canvas; one pixel is enough to measure text with.
  const ctx = new OffscreenCanvas(1, 1).getContext("2d")!
  const { fontFamily } = getComputedStyle(document.documentElement)
  const mono = getComputedStyle(document.documentElement).getPropertyValue("--mono")
  return (text, fontSize, isMono) => {
    ctx.font = `${fontSize}px ${isMono ? mono : fontFamily}`
    // Rounded up, so that a place isn't smaller than its text: a font of 8.5 px gives a height of
    // 10.625, which becomes 11.
    return { width: Math.ceil(ctx.measureText(text).width), height: Math.ceil(fontSize * 1.25) }
  }
}

const at = ({ x, y, width, height }: Rect): JSX.CSSProperties => ({
  left: `${x}px`,
  top: `${y}px`,
  width: `${width}px`,
  height: `${height}px`,
})

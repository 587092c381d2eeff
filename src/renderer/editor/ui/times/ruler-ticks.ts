// Which frames a ruler marks, and which of them it labels.

/** Pixels that labels, and the ticks between them, keep apart. */
const LABEL_GAP = 110
const TICK_GAP = 12

const MOST_TICKS = 9

/** What labels count in, from a second on. */
export const SECONDS = [1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 1800, 3600]

/** The frames from one tick to the next, and from one label to the next. `base` is how many a timecode's second counts. */
export function rulerSteps(framePx: number, base: number): [tick: number, label: number] {
  // Labels within a second divide it, so that whole seconds always have one.
  const within = [1, 2, 5, 10, base / 2].filter((step) => base % step === 0 && Number.isInteger(step))
  const ladder = [...within, ...SECONDS.map((seconds) => seconds * base)].sort((a, b) => a - b)
  const label = ladder.find((step) => step * framePx >= LABEL_GAP) ?? ladder.at(-1)!
  for (let parts = MOST_TICKS; parts > 1; parts--) {
    if (label % parts === 0 && (label / parts) * framePx >= TICK_GAP) return [label / parts, label]
  }
  return [label, label]
}

interface Tick {
  frame: number
  isLabelled: boolean
}

/** The ticks between two times, with the next one on either side. */
export function rulerTicks(from: number, to: number, zoom: number, fps: number): Tick[] {
  const [tick, label] = rulerSteps(zoom / fps, Math.max(1, Math.round(fps)))
  const ticks: Tick[] = []
  const last = (to * fps) / tick + 1
  for (let i = Math.max(0, Math.floor((from * fps) / tick)); i <= last; i++) {
    ticks.push({ frame: i * tick, isLabelled: (i * tick) % label === 0 })
  }
  return ticks
}

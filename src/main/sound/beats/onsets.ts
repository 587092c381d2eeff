import { Fft } from "../fft"
import { hann, loadFrame } from "./frames"

// Where sounds begin: how much louder each band of frequencies gets from one moment to the next.

export interface Onsets {
  /** One strength for each frame; over the whole sound their root mean square is 1. */
  all: Float32Array
  bass: Float32Array
  middle: Float32Array
  treble: Float32Array
  /** Frames a second. */
  fps: number
  /** How much begins in this sound at all: drums have much of it, pads little. */
  presence: number
}

const FRAME = 1024
const HOP = 220
const BANDS = 24
const LOWEST_HZ = 40
const HIGHEST_HZ = 10_000
const BASS_HZ = 200
const TREBLE_HZ = 2000
/** Makes quiet bands count beside loud ones. */
const COMPRESSION = 100
const LOCAL_MEAN_SECONDS = 0.4
const FRAMES_A_STEP = 200

export function* findOnsets(samples: Float32Array, rate: number, gain: number): Generator<void, Onsets> {
  const fps = rate / HOP
  const frames = Math.floor(samples.length / HOP)
  // A frame that the sound's end cuts off spreads over all bands and would pass for a strong onset.
  const lastWhole = (samples.length - FRAME / 2) / HOP
  const edges = bandEdges(rate)
  const flux = { all: new Float32Array(frames), ...groups(() => new Float32Array(frames)) }
  const bandFlux = Array.from({ length: BANDS }, (_, band) => {
    const hz = (edges[band]! * rate) / FRAME
    return hz < BASS_HZ ? flux.bass : hz < TREBLE_HZ ? flux.middle : flux.treble
  })
  const window = hann(FRAME)
  const fft = new Fft(FRAME)
  const [re, im] = [new Float64Array(FRAME), new Float64Array(FRAME)]
  const levels = new Float64Array(BANDS)

  for (let frame = 0; frame < frames; frame++) {
    if (frame % FRAMES_A_STEP === 0) yield
    loadFrame(samples, HOP * frame, window, re, im, gain)
    fft.transform(re, im)
    for (let band = 0; band < BANDS; band++) {
      const [from, to] = [edges[band]!, edges[band + 1]!]
      let magnitude = 0
      for (let bin = from; bin < to; bin++) magnitude += Math.sqrt(re[bin]! ** 2 + im[bin]! ** 2)
      const level = Math.log(1 + (COMPRESSION * (4 / FRAME) * magnitude) / (to - from))
      const rise = frame === 0 || frame > lastWhole ? 0 : Math.max(0, level - levels[band]!)
      levels[band] = level
      flux.all[frame]! += rise
      bandFlux[band]![frame]! += rise
    }
  }

  const all = rectifyAroundLocalMean(flux.all, fps)
  const parts = groups((name) => rectifyAroundLocalMean(flux[name], fps))
  const presence = Math.sqrt(all.reduce((sum, value) => sum + value ** 2, 0) / Math.max(1, frames))
  if (presence > 0) {
    for (const values of [all, ...Object.values(parts)]) {
      for (let i = 0; i < frames; i++) values[i]! /= presence
    }
  }
  return { all, ...parts, fps, presence }
}

const groups = <T>(make: (name: "bass" | "middle" | "treble") => T) => ({
  bass: make("bass"),
  middle: make("middle"),
  treble: make("treble"),
})

/** The bins at which the bands begin and end. */
function bandEdges(rate: number): number[] {
  const top = Math.min(HIGHEST_HZ, rate / 2)
  const edges: number[] = []
  for (let band = 0; band <= BANDS; band++) {
    const hz = LOWEST_HZ * (top / LOWEST_HZ) ** (band / BANDS)
    edges.push(Math.max(Math.round((hz * FRAME) / rate), (edges.at(-1) ?? 0) + 1))
  }
  return edges
}

/** What stands out from its surroundings: a dense sound that goes on counts for little. */
function rectifyAroundLocalMean(flux: Float32Array, fps: number): Float32Array {
  const reach = Math.max(1, Math.round(LOCAL_MEAN_SECONDS * fps))
  const sums = new Float64Array(flux.length + 1)
  for (let i = 0; i < flux.length; i++) sums[i + 1] = sums[i]! + flux[i]!
  return flux.map((value, i) => {
    const from = Math.max(0, i - reach)
    const to = Math.min(flux.length, i + reach + 1)
    return Math.max(0, value - (sums[to]! - sums[from]!) / (to - from))
  })
}

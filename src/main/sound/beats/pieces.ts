import { round } from "../../../shared/numbers"
import type { BeatAnalysis } from "./analyze-beats"

// A recording may hold several pieces of music with silence between them. Each has beats of its own.

/** Long enough to end a piece: music that only holds its breath goes on in time. */
const SILENCE_SECONDS = 5
const WINDOW_SECONDS = 0.1
/** Of the loudest sample: hum and hiss are silence too. */
const QUIET_SHARE = 0.01

/** In seconds. What is shorter than `least` is none. */
export interface Piece {
  start: number
  end: number
}

export function piecesOf(samples: Float32Array, rate: number, least: number): Piece[] {
  const size = Math.round(WINDOW_SECONDS * rate)
  const peaks = Array.from({ length: Math.ceil(samples.length / size) }, (_, i) => {
    let peak = 0
    for (let at = i * size; at < Math.min(samples.length, (i + 1) * size); at++)
      peak = Math.max(peak, Math.abs(samples[at]!))
    return peak
  })
  const floor = QUIET_SHARE * peaks.reduce((top, peak) => Math.max(top, peak), 0)
  const pieces: Piece[] = []
  for (const [i, peak] of peaks.entries()) {
    if (peak <= floor) continue
    const [start, end] = [i * WINDOW_SECONDS, (i + 1) * WINDOW_SECONDS]
    const last = pieces.at(-1)
    if (last && start - last.end < SILENCE_SECONDS) last.end = end
    else pieces.push({ start, end })
  }
  return pieces.filter(({ start, end }) => end - start >= least)
}

/** The beats of all pieces, on the clock of the first one. The tempo is that of the longest. */
export function joined(found: readonly (Piece & { beats: BeatAnalysis })[]): BeatAnalysis {
  const heard = found.filter(({ beats }) => beats.tempo !== null)
  const [longest] = heard.toSorted((a, b) => b.end - b.start - (a.end - a.start))
  if (!longest) return found[0]!.beats
  const ranges = heard.map(({ beats }) => beats.tempoRange!)
  const tempoRange: [number, number] = [
    Math.min(...ranges.map(([low]) => low)),
    Math.max(...ranges.map(([, high]) => high)),
  ]
  const timesOf = (name: "beats" | "downbeats") =>
    heard.flatMap(({ start, beats }) => beats[name].map((time) => round(start + time)))
  return {
    ...longest.beats,
    tempoRange,
    steady: heard.every(({ beats }) => beats.steady) && tempoRange[0] === tempoRange[1],
    confidence: Math.min(...heard.map(({ beats }) => beats.confidence)),
    downbeatConfidence: Math.min(...heard.map(({ beats }) => beats.downbeatConfidence)),
    beats: timesOf("beats"),
    downbeats: timesOf("downbeats"),
  }
}

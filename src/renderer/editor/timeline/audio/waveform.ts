// How high each column of a waveform stands.

import { clamp } from "../../../../shared/numbers"

/** The most that a quiet recording is raised to be seen: 12 dB. */
const MAX_BOOST = 3.981072

/** Below this level, in dB, nothing shows. */
const FLOOR_DB = -48

/** The height that the waveform takes of a clip. In a low one it takes nearly all. */
export function waveformZone(bodyH: number): number {
  return Math.max(bodyH < 50 ? bodyH - 2 : 0.42 * bodyH, 8)
}

/** The factor that brings a recording to its full height, by its loudest moment. */
export const displayGain = (loudest: number) => Math.min(1 / Math.max(loudest, 1e-9), MAX_BOOST)

export function barHeight(amplitude: number, gain: number, zone: number): number {
  const db = 20 * Math.log10(Math.max(amplitude * gain, 1e-5))
  return clamp((db - FLOOR_DB) / -FLOOR_DB, 0, 1) * zone
}

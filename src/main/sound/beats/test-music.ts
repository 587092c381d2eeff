import { Rng } from "../effects/rng"
import { BEAT_RATE } from "./analyze-beats"

// Music whose beats are known, for tests and benchmarks.

export interface Hit {
  time: number
  hz: number
  /** How loud it begins. */
  level: number
  /** Seconds in which it dies away; a noise without a pitch when `hz` is 0. */
  decay: number
}

export function play(seconds: number, hits: readonly Hit[], { noise = 0, seed = 1 } = {}): Float32Array {
  const rng = new Rng(seed)
  const samples = new Float32Array(Math.round(seconds * BEAT_RATE)).map(() => noise * (2 * rng.next() - 1))
  for (const { time, hz, level, decay } of hits) {
    const first = Math.round(time * BEAT_RATE)
    for (let i = 0; i < 6 * decay * BEAT_RATE && first + i < samples.length; i++) {
      const wave = hz > 0 ? Math.sin((2 * Math.PI * hz * i) / BEAT_RATE) : 2 * rng.next() - 1
      samples[first + i]! += level * wave * Math.exp(-i / BEAT_RATE / decay)
    }
  }
  return samples
}

/** Evenly spaced times. */
export function beatsAt(bpm: number, from: number, to: number): number[] {
  return Array.from({ length: Math.ceil(((to - from) * bpm) / 60) }, (_, k) => from + (k * 60) / bpm)
}

/** Kick, snare, hats between the beats, bass, and a chord that changes with each bar. `swing` delays the hats. */
export function band(beats: readonly number[], { meter = 4, swing = 0 } = {}): Hit[] {
  const roots = [110, 146.83, 164.81, 98]
  return beats.flatMap((time, k) => {
    const beat = (beats[k + 1] ?? 2 * time - beats[k - 1]!) - time
    const [inBar, root] = [k % meter, roots[Math.floor(k / meter) % roots.length]!]
    return [
      inBar % 2 === 0
        ? { time, hz: 55, level: inBar === 0 ? 0.6 : 0.45, decay: 0.06 }
        : { time, hz: 0, level: 0.25, decay: 0.04 },
      { time, hz: root / 2, level: 0.2, decay: beat / 3 },
      { time, hz: 0, level: 0.06, decay: 0.01 },
      { time: time + beat * (0.5 + swing), hz: 0, level: 0.02, decay: 0.01 },
      ...(inBar === 0 ? [1, 1.25, 1.5, 2].map((part) => ({ time, hz: root * part, level: 0.08, decay: beat })) : []),
    ]
  })
}

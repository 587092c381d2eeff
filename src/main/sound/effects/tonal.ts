import { clamp } from "../../../shared/numbers"
import { bandpass, contact, excite, type Mono, movingBand, nOf, normalizePeak, peakOf, SR, whiteNoise } from "./dsp"
import type { Rng } from "./rng"

// Sounds with a pitch. A pitch track is a `Mono` that holds the frequency at each sample.

/** Rises softly for `onset`, holds, then decays. A larger `curve` begins slower, a larger `dcurve` ends faster. */
export function softEnv(n: number, onset: number, tau: number, hold = 0, curve = 1, dcurve = 1): Mono {
  return new Float32Array(n).map((_, i) => {
    const t = i / SR
    const rise = 0.5 - 0.5 * Math.cos(Math.PI * Math.min(1, t / Math.max(onset, 1e-4)) ** curve)
    const decayed = Math.max(0, t - onset - hold) / Math.max(tau, 1e-4)
    return rise * Math.exp(-(decayed ** dcurve))
  })
}

/** A pitch track that begins some semitones off and settles on `f0`. */
export function glide(n: number, f0: number, bendSt = 0, ptau = 0.02): Mono {
  return new Float32Array(n).map((_, i) => f0 * 2 ** ((bendSt / 12) * Math.exp(-i / SR / Math.max(ptau, 1e-4))))
}

/** Fades out a partial before it is too high to be sampled: it would come back as a wrong tone. */
const aliasGain = (f: number, ratio: number): number => clamp((0.45 * SR - ratio * f) / 2400, 0, 1)

/** A tone above the ground: its frequency and amplitude as multiples, and how much faster it dies. */
export type Partial = readonly [ratio: number, amp: number, decay: number]

/** A tone on a pitch track, with partials that follow it. */
export function tone(track: Mono, rng: Rng, parts: readonly Partial[] = [], env?: Mono): Mono {
  const begin = rng.range(0, 2 * Math.PI)
  const phases = new Float64Array(track.length)
  let phase = begin
  const sound = track.map((f, i) => {
    phase += (2 * Math.PI * f) / SR
    phases[i] = phase
    return Math.sin(phase) * (env?.[i] ?? 1)
  })
  for (const [ratio, amp, decay] of parts) {
    if (amp <= 0) continue
    const offset = rng.range(0, 2 * Math.PI)
    for (let i = 0; i < sound.length; i++) {
      const level = amp * aliasGain(track[i]!, ratio) * (env?.[i] ?? 1) ** decay
      sound[i]! += level * Math.sin(ratio * phases[i]! + offset)
    }
  }
  return sound
}

/** Breath around a pitch track, as strong as a tone with the same envelope. */
export function followNoise(n: number, rng: Rng, track: Mono, q: number, env: Mono): Mono {
  const noise = movingBand(whiteNoise(n, rng), 64, (sample) => Math.min(track[sample]!, 16_000), q)
  const floor = 0.1 * (peakOf(env) + 1e-12)
  let [energy, count] = [0, 0]
  for (let i = 0; i < n; i++) {
    if (env[i]! <= floor) continue
    energy += noise[i]! ** 2
    count++
  }
  const rms = Math.sqrt(energy / Math.max(count, 1)) + 1e-12
  return noise.map((sample, i) => (sample / rms) * Math.SQRT1_2 * env[i]!)
}

/** The short noise of a touch, below a frequency. */
export function burst(n: number, rng: Rng, high: number, tau: number, rise = 0.0003): Mono {
  const length = Math.min(n, nOf(Math.max(6 * tau + rise, 0.002)))
  const noise = bandpass(whiteNoise(length, rng), Math.min(high, 0.45 * SR), 1.4).map((sample, i) => {
    const t = i / SR
    return sample * (1 - Math.exp(-t / Math.max(rise, 1e-5))) * Math.exp(-t / Math.max(tau, 1e-5))
  })
  const sound = new Float32Array(n)
  sound.set(normalizePeak(noise, 0))
  return sound
}

/** A low pulse, felt more than heard. */
export function thump(n: number, f: number, tau: number, rise = 0.002): Mono {
  const pulse = new Float32Array(n).map((_, i) => {
    const t = i / SR
    const level = (1 - Math.exp(-t / Math.max(rise, 1e-4))) * Math.exp(-t / Math.max(tau, 1e-4))
    return Math.sin(2 * Math.PI * f * t) * level
  })
  return normalizePeak(pulse, 0)
}

/** The tones of a body, each with a decay of its own. */
export function modes(
  n: number,
  rng: Rng,
  freqs: readonly number[],
  amps: readonly number[],
  taus: readonly number[],
  jitter = 0,
): Mono {
  const body = new Float32Array(n)
  for (const [mode, frequency] of freqs.entries()) {
    const amp = amps[mode]!
    if (amp <= 0 || frequency >= 0.45 * SR) continue
    const step = (2 * Math.PI * frequency * (1 + jitter * rng.normal())) / SR
    const tau = Math.max(taus[mode]!, 1e-5)
    let phase = rng.range(0, 2 * Math.PI)
    for (let i = 0; i < n; i++) {
      phase += step
      body[i]! += amp * Math.exp(-i / SR / tau) * Math.sin(phase)
    }
  }
  return body
}

/**
 * A body that is struck for so many seconds: a longer touch is a softer one. Its peak is 1, or the force, which adds up,
 * would drown every other layer.
 */
export const strike = (body: Mono, rng: Rng, seconds: number, bright = 0.5): Mono =>
  normalizePeak(excite(body, contact(Math.max(2, nOf(seconds)), rng, bright)), 0)

/** A short, bright noise, as of a key or a switch. */
export function snap(n: number, rng: Rng, low: number, high: number, decay: number, attack = 0.0003): Mono {
  const rise = Math.max(2, Math.round(attack * SR))
  const noise = bandpass(whiteNoise(n, rng), Math.max(low, high / 4), 1.4).map((sample, i) => {
    const level = Math.exp((-2 * i) / SR / Math.max(decay, 5e-5))
    return sample * level * (i < rise ? Math.sin((Math.PI * i) / (2 * rise)) ** 2 : 1)
  })
  return normalizePeak(noise, 0)
}

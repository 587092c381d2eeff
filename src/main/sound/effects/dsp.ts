import type { Biquad } from "../../../shared/media/k-weighting"
import { clamp } from "../../../shared/numbers"
import type { Rng } from "./rng"

// What sounds are made of: noise for air, damped modes for bodies, short pulses of force that strike them, and filters.
// Times are in seconds, frequencies in Hz.

/** Samples per second. */
export const SR = 48_000

/** Full scale is 1. */
export type Mono = Float32Array

/** Both sides are equally long. */
export type Stereo = [left: Mono, right: Mono]

export const nOf = (seconds: number): number => Math.max(1, Math.round(seconds * SR))

export const gainOf = (db: number): number => 10 ** (db / 20)

export function peakOf(...channels: readonly Mono[]): number {
  let peak = 0
  for (const channel of channels) for (const sample of channel) peak = Math.max(peak, Math.abs(sample))
  return peak
}

// Noise and envelopes

export const whiteNoise = (n: number, rng: Rng): Mono => new Float32Array(n).map(() => rng.normal())

/** Falls by about 3 dB an octave. */
export function pinkNoise(n: number, rng: Rng): Mono {
  let [slow, middle, fast] = [0, 0, 0]
  return new Float32Array(n).map(() => {
    const white = rng.normal()
    slow = 0.99765 * slow + 0.099046 * white
    middle = 0.963 * middle + 0.2965164 * white
    fast = 0.57 * fast + 1.0526913 * white
    return 0.2 * (slow + middle + fast + 0.1848 * white)
  })
}

/** A short rise, then a decay with the time constant `tau`. */
export function envExp(n: number, tau: number, attack = 0.0005): Mono {
  const rise = Math.max(1, Math.round(attack * SR))
  return new Float32Array(n).map((_, i) => Math.exp(-i / SR / Math.max(tau, 1e-5)) * Math.min(1, i / rise))
}

// Bodies and what strikes them

/** The damped tones of a body that rings. With a `glide` its pitch falls as it dies away. */
export function modal(
  freqs: readonly number[],
  decays: readonly number[],
  amps: readonly number[],
  n: number,
  rng: Rng,
  jitter = 0.003,
  glide = 0,
): Mono {
  const body = new Float32Array(n)
  for (const [mode, frequency] of freqs.entries()) {
    const amp = amps[mode]!
    if (frequency >= 0.48 * SR || amp === 0) continue
    const step = (2 * Math.PI * frequency * (1 + jitter * rng.normal())) / SR
    const decay = Math.exp(-1 / (Math.max(decays[mode]!, 1e-5) * SR))
    let phase = rng.range(0, 2 * Math.PI)
    let level = 1
    for (let i = 0; i < n; i++) {
      phase += step * (1 - glide * (1 - level))
      body[i]! += amp * level * Math.sin(phase)
      level *= decay
    }
  }
  return body
}

/** A pulse of force with the noise of two surfaces that meet. */
export function contact(n: number, rng: Rng, bright = 0.7): Mono {
  return new Float32Array(n).map((_, i) => {
    const pulse = 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / Math.max(1, n - 1))
    return pulse + rng.normal() * pulse * bright
  })
}

/** A body's answer to a force: their convolution. The force is short, so the plain sum is fast enough. */
export function excite(body: Mono, force: Mono): Mono {
  const answer = new Float32Array(body.length + force.length - 1)
  for (const [at, push] of force.entries()) {
    if (push === 0) continue
    for (let i = 0; i < body.length; i++) answer[at + i]! += body[i]! * push
  }
  return answer
}

const BELL_RATIOS = [1, 2.76, 5.4, 8.93]

/** A bar or a bell that is struck. */
export function bell(f0: number, n: number, rng: Rng, { decay, bright }: { decay: number; bright: number }): Mono {
  const freqs = BELL_RATIOS.map((ratio) => f0 * ratio)
  const decays = freqs.map((_, k) => (0.9 * decay) / (1 + 0.55 * k))
  const amps = freqs.map((_, k) => gainOf(-3 * k * (1.3 - bright)))
  const body = modal(freqs, decays, amps, n, rng, 0.002)
  return normalizePeak(excite(body, contact(nOf(0.0012), rng, 0.5)), 0)
}

// Filters, all of the second order

export const lowpass = (x: Mono, frequency: number): Mono => {
  const { cos, alpha } = design(frequency, Math.SQRT1_2)
  return biquad(
    x,
    scaled({ b0: (1 - cos) / 2, b1: 1 - cos, b2: (1 - cos) / 2, a1: -2 * cos, a2: 1 - alpha }, 1 + alpha),
  )
}

export const highpass = (x: Mono, frequency: number): Mono => {
  const { cos, alpha } = design(frequency, Math.SQRT1_2)
  return biquad(
    x,
    scaled({ b0: (1 + cos) / 2, b1: -(1 + cos), b2: (1 + cos) / 2, a1: -2 * cos, a2: 1 - alpha }, 1 + alpha),
  )
}

export const bandpass = (x: Mono, center: number, q = 1): Mono => {
  const { cos, alpha } = design(center, q)
  return biquad(x, scaled({ b0: alpha, b1: 0, b2: -alpha, a1: -2 * cos, a2: 1 - alpha }, 1 + alpha))
}

export const peaking = (x: Mono, center: number, gainDb: number, q = 1): Mono => {
  const { cos, alpha } = design(center, q)
  const a = gainOf(gainDb / 2)
  return biquad(
    x,
    scaled({ b0: 1 + alpha * a, b1: -2 * cos, b2: 1 - alpha * a, a1: -2 * cos, a2: 1 - alpha / a }, 1 + alpha / a),
  )
}

function design(frequency: number, q: number) {
  const w = (2 * Math.PI * clamp(frequency, 10, 0.49 * SR)) / SR
  return { cos: Math.cos(w), alpha: Math.sin(w) / (2 * q) }
}

const scaled = ({ b0, b1, b2, a1, a2 }: Biquad, a0: number): Biquad => ({
  b0: b0 / a0,
  b1: b1 / a0,
  b2: b2 / a0,
  a1: a1 / a0,
  a2: a2 / a0,
})

function biquad(x: Mono, { b0, b1, b2, a1, a2 }: Biquad): Mono {
  let [x1, x2, y1, y2] = [0, 0, 0, 0]
  return x.map((sample) => {
    const y = b0 * sample + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2
    x2 = x1
    x1 = sample
    y2 = y1
    y1 = y
    return y
  })
}

/** Noise whose band moves: the filter is made anew, and starts from rest, for each `block` of samples. */
export function movingBand(noise: Mono, block: number, center: (sample: number) => number, q: number): Mono {
  const moved = new Float32Array(noise.length)
  for (let at = 0; at < noise.length; at += block) {
    moved.set(bandpass(noise.subarray(at, at + block), center(at), q), at)
  }
  return moved
}

// Levels and places

export function saturate(x: Mono, driveDb: number): Mono {
  const drive = gainOf(driveDb)
  return x.map((sample) => Math.tanh(drive * sample))
}

/** Brings the loudest sample to a level; silence stays as it is. */
export function normalizePeak(x: Mono, peakDb: number): Mono {
  const peak = peakOf(x)
  if (peak < 1e-9) return x
  const gain = gainOf(peakDb) / peak
  return x.map((sample) => sample * gain)
}

/** Fades in and out by straight lines: the first and the last sample are 0. */
export function fade(x: Mono, fadeIn: number, fadeOut: number): Mono {
  const rise = Math.min(x.length, Math.round(fadeIn * SR))
  const fall = Math.min(x.length, Math.round(fadeOut * SR))
  return x.map((sample, i) => {
    const left = x.length - 1 - i
    return sample * (i < rise ? i / rise : 1) * (left < fall ? left / fall : 1)
  })
}

/** Adds a sound to another one from a time on; what falls outside of it is dropped. */
export function place(into: Mono, sound: Mono, time: number, gain = 1): Mono {
  const at = Math.round(time * SR)
  const end = Math.min(sound.length, into.length - at)
  for (let i = Math.max(0, -at); i < end; i++) into[at + i]! += gain * sound[i]!
  return into
}

/** Keeps fewer levels, and fewer samples a second. */
export function bitcrush(x: Mono, bits: number, downsample: number): Mono {
  const levels = 2 ** bits / 2
  const hold = Math.max(1, Math.round(downsample))
  return x.map((_, i) => Math.round(x[i - (i % hold)]! * levels) / levels)
}

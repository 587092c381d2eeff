/*
 * Builds sounds of moving air from filtered noise, shaped by envelopes between 0 and 1. Each
 * recipe reads its numbers from `Params`, works in one mono buffer, and hands it to `finish` with
 * the random source that made the noise. Where there are optional layers, they are mixed into that
 * buffer in place, before saturation and the closing filters, so their order matters to both the
 * random draws and the result.
 */
import { clamp } from "../../../../shared/numbers"
import {
  bandpass,
  gainOf,
  highpass,
  lowpass,
  type Mono,
  movingBand,
  nOf,
  normalizePeak,
  pinkNoise,
  place,
  SR,
  saturate,
  whiteNoise,
} from "../dsp"
import { finish } from "../finish"
import type { Params } from "../params"
import type { Rng } from "../rng"
import { tone } from "../tonal"
import { finishingOf } from "./recipe"

// Air that something pushes aside.

/** So many samples share one filter of a moving band. */
const BLOCK = 128

/**
 * Changes `sound` in place and calls `layer` once for each sample in rising order. The low tone of
 * `whoosh` needs that order, because it carries its phase from call to call.
 */
const add = (sound: Mono, layer: (i: number) => number) => {
  for (let i = 0; i < sound.length; i++) sound[i]! += layer(i)
}

/** Something passes: air, low air, hiss and a low tone, which all follow one movement. */
export function whoosh(p: Params, rng: Rng) {
  const [rise, hold, fall] = [p.n("rise", 0.12), p.n("hold", 0.03), p.n("fall", 0.25)]
  // The extra 0.05 s lies after the movement, where `speed` is 0. The defaults give 0.12 + 0.03 +
  // 0.25 + 0.05 = 0.45 s.
  const sound = new Float32Array(nOf(rise + hold + fall + 0.05))
  const n = sound.length
  // The movement runs from 0 to 1 and back. With the defaults it is 0.5 ** (1 / 0.7), about 0.37,
  // halfway through the rise. During the hold `slower` is above 1 and is clamped to 1, then it
  // falls in a straight line, to 0.5 at 0.275 s. The small minimums prevent division by zero.
  const speed = Float64Array.from({ length: n }, (_, i) => {
    const t = i / SR
    const faster = (t / Math.max(rise, 1e-4)) ** (1 / Math.max(p.n("track", 0.7), 0.1))
    const slower = 1 - (t - rise - hold) / Math.max(fall, 1e-4)
    return clamp(t < rise ? faster : slower, 0, 1)
  })

  const [peak, up, down] = [p.n("fPeak", 1400), p.n("upOct", 1.2), p.n("downOct", 1.6)]
  // Up to half speed only `upOct` bends the centre; above that `downOct` pulls it down as well.
  // The defaults give about 3216 Hz at rest, 2122 Hz at half speed and 462 Hz at full speed.
  const center = (i: number) => {
    const m = speed[i]!
    return Math.max(60, peak * 2 ** (up * (1 - m) - 2 * down * Math.max(0, m - 0.5)))
  }
  const air = normalizePeak(movingBand(pinkNoise(n, rng), BLOCK, center, p.n("qAir", 1.2)), p.n("airDb", -3))
  add(sound, (i) => air[i]! * speed[i]! ** 1.5)

  const lowDb = p.n("lowDb", -12)
  if (lowDb > -39) {
    const low = normalizePeak(lowpass(pinkNoise(n, rng), p.n("lowF", 180)), lowDb)
    add(sound, (i) => low[i]! * speed[i]!)
  }

  const hissDb = p.n("hissDb", -18)
  if (hissDb > -44) {
    // Unlike the air and the low air, the hiss is not normalized, so `hissDb` scales the filtered
    // noise as it comes. Its power of 2 leaves a quarter of it at half speed.
    const hiss = highpass(whiteNoise(n, rng), p.n("hissHp", 2500))
    const [power, gain] = [p.n("hissPow", 2), gainOf(hissDb)]
    add(sound, (i) => hiss[i]! * speed[i]! ** power * gain)
  }

  const subDb = p.n("subDb", -20)
  if (subDb > -49) {
    const [frequency, sinks, gain] = [p.n("subF", 70), p.n("subGlide", 0.6), gainOf(subDb)]
    let phase = 0
    add(sound, (i) => {
      // Counts octaves from the end of the rise, so the hold already lowers the tone. Summing the
      // phase keeps the wave continuous while its frequency changes.
      const sunk = (sinks * Math.max(0, i / SR - rise)) / Math.max(fall, 1e-4)
      phase += (2 * Math.PI * frequency * 2 ** -sunk) / SR
      return Math.sin(phase) * speed[i]! * gain
    })
  }

  const whole = lowpass(highpass(saturate(sound, p.n("satDb", 2)), 25), 19_000)
  return finish(whole, rng, {
    hp: 0,
    lp: 20_000,
    roomWet: p.n("roomWet", 0.08),
    rt60: p.n("rt60", 0.35),
    width: p.n("width", 0.1),
    endDb: -50,
    fadeS: 0.02,
  })
}

/** Air and a tone that climb until something happens. */
export function riser(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 1.6))
  const [f0, f1, curve] = [p.n("f0", 220), p.n("f1", 3200), p.n("curve", 1.6)]
  const power = p.n("risePow", 2.2)
  // Shapes the noise and also serves as the tone's envelope, so both grow together. With the
  // default power it is only about 0.22 halfway.
  const swell = new Float32Array(n).map((_, i) => (i / n) ** power)
  const sound = movingBand(whiteNoise(n, rng), BLOCK, (i) => f0 * (f1 / f0) ** ((i / n) ** curve), p.n("q", 1.4))
  for (let i = 0; i < n; i++) sound[i]! *= swell[i]!

  const toneDb = p.n("toneDb", -14)
  if (toneDb > -49) {
    // The tone starts at `f0` with the noise band but climbs only to 0.7 of `f1`: 2240 Hz by
    // default. Dividing by `n - 1` makes the last sample reach it.
    const track = new Float32Array(n).map((_, i) => f0 * ((0.7 * f1) / f0) ** ((i / Math.max(1, n - 1)) ** curve))
    place(sound, tone(track, rng, [[2, 0.2, 1.4]], swell), 0, gainOf(toneDb))
  }

  return finish(highpass(saturate(sound, p.n("satDb", 3)), 30), rng, {
    hp: 0,
    lp: 20_000,
    roomWet: p.n("roomWet", 0.1),
    rt60: p.n("rt60", 0.5),
    width: p.n("width", 0.15),
    endDb: -55,
    fadeS: 0.02,
  })
}

/** A light, quick movement. */
export function swish(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.22))
  const shape = p.n("shape", 1.6)
  const air = bandpass(pinkNoise(n, rng), p.n("center", 3000), 1.1)
  const sound = air.map((sample, i) => sample * Math.sin((Math.PI * i) / n) ** shape)
  return finish(sound, rng, { hp: 900, lp: 17_000, roomWet: 0.06, rt60: 0.16, width: 0.12, endDb: -55 })
}

/** A cymbal played backwards: it swells, and stops. */
export function reverseSwell(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.9))
  const metal = bandpass(whiteNoise(n, rng), p.n("center", 5000), 0.6)
  const sound = metal.map((sample, i) => {
    const u = i / n
    // Both branches give 1 at `u` = 0.92, so the swell turns without a step. In the default 0.9 s
    // it grows for 0.828 s and falls to silence in the last 72 ms.
    return sample * (u < 0.92 ? (u / 0.92) ** 2.4 : Math.max(0, 1 - (u - 0.92) / 0.08))
  })
  return finish(sound, rng, finishingOf(p, { hp: 1500, lp: 18_000, roomWet: 0.12, rt60: 0.3, width: 0.3 }))
}

/*
 * Builds the sounds of small contacts from very short noise snaps, struck modes and thumps, mixed
 * at set times into one mono buffer. Most go straight to `finish`; `click` first passes through
 * its own tone shaping and a soft cut. `typing` renders `keypress` again for every key and mixes
 * the results, so changes to a key alter typing too. `glitch` instead scatters pieces of crushed
 * noise.
 */
import {
  bitcrush,
  highpass,
  lowpass,
  type Mono,
  modal,
  nOf,
  normalizePeak,
  peaking,
  place,
  SR,
  type Stereo,
  saturate,
  whiteNoise,
} from "../dsp"
import { finish } from "../finish"
import type { Params } from "../params"
import type { Rng } from "../rng"
import { modes, snap, strike, thump } from "../tonal"
import { finishingOf } from "./recipe"

// Keys, switches and other small things that touch.

const CLICK_S = 0.16
/**
 * `click` passes at most three ratios to `tink`; a fourth would need an amplitude here too.
 */
const TINK_AMPS = [1, 0.55, 0.3]

/** A click: a snap, a few inharmonic tones, a little body and grit. */
export function click(p: Params, rng: Rng) {
  // The buffer has a fixed size, so a `length` above 0.16 s can't make the click longer.
  const n = nOf(CLICK_S)
  const sound = new Float32Array(n)
  const [pitch, tone] = [p.n("pitch", 6000), p.n("tone", 0.6)]
  // The band reaches further above the pitch than below it, and `bright` moves only the upper
  // edge. The defaults give about 3960 to 14,770 Hz.
  const [low, high] = [pitch / 2 ** 0.6, pitch * 2 ** (0.5 + 1.6 * p.n("bright", 0.5))]
  const attack = Math.max(0.0001, p.n("attackMs", 0.3) / 1000)
  // `tone` shifts the balance from snap to metal: at 0.6 the snap gets 0.7 and the metal below
  // gets 0.84.
  place(sound, snap(n, rng, low, high, p.n("snapMs", 0.4) / 1000, attack), 0, 1 - 0.5 * tone)

  const inharmonic = p.n("inharm", 1.62)
  // Rounds `partials` and keeps one to three ratios. The default 2 leaves 1 and 1.62, which is
  // 6000 and 9720 Hz.
  const ratios = [1, inharmonic, inharmonic ** 1.6].slice(0, Math.max(1, Math.round(p.n("partials", 2))))
  place(sound, tink(n, rng, pitch, ratios, p.n("tinkMs", 5) / 1000), 0, 1.4 * tone)

  const body = p.n("body", 0.08)
  if (body > 0.004) place(sound, thump(n, p.n("bodyF", 600), p.n("bodyMs", 5) / 1000, 0.0004), 0, 1.5 * body)

  const grit = p.n("grit", 0.15)
  if (grit > 0.005) {
    const rough = snap(n, rng, pitch / 2, Math.min(16_000, 2.5 * pitch), p.n("gritMs", 6) / 1000, 0.0008)
    place(sound, rough, 0.0004, 0.35 * grit)
  }

  // The filters run before the fade, since they would otherwise ring on into the samples that
  // `released` sets to 0.
  const shaped = released(clickTone(sound, p), p.n("length", 0.06), p.n("releaseMs", 10) / 1000)
  // `clickTone` has already used `hp` and `lp`, with defaults of its own, so the spread below
  // replaces them with fixed values to keep `finish` from applying them again.
  const room = finishingOf(p, { hp: 0, lp: 20_000, roomWet: 0.06, rt60: 0.12, width: 0.05 })
  return finish(shaped, rng, { ...room, hp: 0, lp: 20_000 })
}

/**
 * Each stage is skipped when its setting makes it negligible; an `lp` of 17,500 or more counts as
 * no lowpass. Saturation comes last, so the overtones it adds are not filtered here.
 */
function clickTone(sound: Mono, p: Params): Mono {
  let shaped = highpass(sound, p.n("hp", 200))
  const softer = p.n("deharsh", 3)
  if (softer > 0.05) shaped = peaking(shaped, p.n("deharshF", 3200), -softer, 1.2)
  const top = p.n("lp", 17_000)
  if (top < 17_500) shaped = lowpass(shaped, top)
  const drive = p.n("sat", 2)
  return drive > 0.05 ? saturate(shaped, drive) : shaped
}

/** Ends a sound after some seconds, softly. */
function released(sound: Mono, seconds: number, release: number): Mono {
  // With the defaults and 48,000 samples a second, the sound ends at sample 2880 and the cosine
  // fade starts at 2400, passing one half at 2640. A fade takes at least 8 samples, unless the
  // sound is too short for that.
  const end = Math.min(sound.length, nOf(seconds))
  const soft = Math.min(end - 1, Math.max(8, Math.round(release * SR)))
  return sound.map((sample, i) => {
    const into = i - (end - soft)
    return i >= end ? 0 : into < 0 ? sample : sample * (0.5 + 0.5 * Math.cos((Math.PI * into) / soft))
  })
}

/** A tiny piece of metal: the higher a tone, the sooner it dies. */
function tink(n: number, rng: Rng, f0: number, ratios: readonly number[], tau: number): Mono {
  // Used twice: it shortens the decays below and is handed to `modal`. With a `tau` of 5 ms, ratio
  // 1.62 gets about 3.7 ms.
  const sinks = 0.004
  const freqs = ratios.map((ratio) => f0 * ratio)
  const decays = ratios.map((ratio) => (tau * ratio ** -0.6) / (1 + sinks * ratio))
  // About ten samples of rising sine squared, so the metal starts from 0 instead of with a step.
  // Normalizing afterwards makes up for any peak that this removes.
  const rise = Math.round(0.0002 * SR)
  const tones = modal(freqs, decays, TINK_AMPS, n, rng, 0.004, sinks)
  return normalizePeak(
    tones.map((sample, i) => (i < rise ? sample * Math.sin((Math.PI * i) / (2 * rise)) ** 2 : sample)),
    0,
  )
}

/** One key of a keyboard. */
export function keypress(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.12))
  const sound = new Float32Array(n)
  place(sound, snap(n, rng, p.n("clickLo", 2500), p.n("clickHi", 9000), 0.0006, 0.00005), 0, p.n("clickLvl", 0.6))

  const amps = p.list("thockAmps", [1, 0.4, 0.18])
  const body = modes(n, rng, p.list("thockFreqs", [180, 420, 780]), amps, p.list("thockTaus", [0.03, 0.02, 0.012]))
  place(sound, strike(body, rng, 0.0015, 0.4), 0, p.n("thockLvl", 0.5))

  const top = p.n("topLvl", 0.8)
  if (top > 0.02) place(sound, snap(n, rng, p.n("topLo", 2500), 12_000, 0.0004, 0.00005), 0, top)
  return finish(sound, rng, finishingOf(p, { hp: 90, lp: 16_000, roomWet: 0.05, rt60: 0.08, width: 0.05 }))
}

/** Somebody types: no two keys are alike, or evenly apart. */
export function typing(p: Params, rng: Rng) {
  const [count, gap] = [p.n("count", 5), p.n("gap", 0.11)]
  // The 0.2 s at the end gives the last key space to ring out. Five keys 0.11 s apart make 0.75 s.
  const sound = new Float32Array(nOf(gap * count + 0.2))
  for (let key = 0; key < count; key++) {
    // Up to 12 ms early or late. The first key can fall before 0, so its time is clamped below.
    const time = key * gap + rng.range(-0.012, 0.012)
    // The shared `rng` moves on with every key, which is what makes them differ. `keypress` reads
    // the same `p`, so a preset for typing can also shape its keys.
    const [left, right] = keypress(p, rng)
    // A finished key is stereo, while the mix is mono until the last `finish` gives all keys one
    // common room.
    const both = left.map((sample, i) => (sample + right[i]!) / 2)
    place(sound, both, Math.max(0, time), rng.range(0.6, 1))
  }
  return finish(sound, rng, { hp: 90, lp: 16_000, roomWet: 0.04, rt60: 0.08, width: 0.05 })
}

/** The faintest tick. */
export function hover(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.05))
  const frequency = p.n("freq", 4000)
  const tick = place(new Float32Array(n), snap(n, rng, frequency, frequency, 0.0008, 0.0002), 0, p.n("level", 0.5))
  return finish(tick, rng, { hp: 800, lp: 16_000, roomWet: 0.02, rt60: 0.05, width: 0.02 })
}

/** A switch snaps over and settles. */
export function toggle(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.12))
  const frequency = p.n("freq", 3000)
  const sound = snap(n, rng, frequency, frequency, 0.0012, 0.0001)
  place(sound, strike(modes(n, rng, [900, 1500], [1, 0.4], [0.012, 0.008]), rng, 0.0008, 0.5), 0, p.n("body", 0.4))
  // The settling snap comes 20 ms after the first by default, at a quarter of its level.
  place(sound, snap(n, rng, 2200, 7000, 0.0015, 0.0003), p.n("gap", 0.02), p.n("settle", 0.25))
  return finish(sound, rng, { hp: 300, lp: 15_000, roomWet: 0.04, rt60: 0.07, width: 0.05 })
}

/** A camera's shutter opens and closes. */
export function shutter(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.22))
  const sound = snap(n, rng, 1800, 9000, 0.0018, 0.00015)
  place(sound, snap(n, rng, 2400, 11_000, 0.0022, 0.00015), p.n("gap", 0.055), 0.8)
  place(sound, strike(modes(n, rng, [2400, 3600], [1, 0.5], [0.02, 0.012]), rng, 0.0008, 0.7), 0, p.n("body", 0.3))
  return finish(sound, rng, finishingOf(p, { hp: 400, lp: 16_000, roomWet: 0.1, rt60: 0.14, width: 0.15 }))
}

/** Scraps of a broken signal. */
export function glitch(p: Params, rng: Rng): Stereo {
  const seconds = p.n("dur", 0.35)
  const crushed = bitcrush(whiteNoise(nOf(seconds), rng), p.n("bits", 4), p.n("downsample", 6))
  const sound = new Float32Array(crushed.length)
  const steps = p.n("steps", 7)
  for (let step = 0; step < steps; step++) {
    // Each piece goes back to the time it was cut from, so overlapping pieces add up. It starts
    // within the first 80 % and lasts 4 to 30 ms: by default it ends by 0.31 s of 0.35 s.
    const from = rng.range(0, 0.8 * seconds)
    const to = from + rng.range(0.004, 0.03)
    place(sound, crushed.subarray(nOf(from), nOf(to)), from, rng.range(0.5, 1))
  }
  return finish(sound, rng, finishingOf(p, { hp: 300, lp: 14_000, roomWet: 0.05, rt60: 0.1, width: 0.2 }))
}

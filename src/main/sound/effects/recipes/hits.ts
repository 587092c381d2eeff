/*
 * Builds heavy hits by mixing short layers into one mono buffer that `finish` completes. All but
 * `knock` start from a sine whose pitch sinks while its level decays; `knock` shapes struck modes
 * with an envelope instead. Levels in decibels go through `gainOf` or `normalizePeak`, while
 * `cutHit` also takes plain factors, which is why its layers have thresholds near 0 instead of
 * negative ones.
 */
import { envExp, gainOf, highpass, nOf, normalizePeak, place, SR, saturate } from "../dsp"
import { finish } from "../finish"
import type { Params } from "../params"
import type { Rng } from "../rng"
import { modes, snap, softEnv, strike, thump } from "../tonal"
import { finishingOf } from "./recipe"

// What is heavy and hits, or falls.

/** A low tone that sinks within `seconds`. */
function sinking(n: number, from: number, to: number, seconds: number, tau: number) {
  // The phase is a running sum, so the sliding pitch makes no jumps. The pitch moves by equal
  // ratios: from 120 to 42 Hz in 0.12 s it passes about 71 Hz at 0.06 s, and stays at 42 Hz
  // afterwards. `from` and `seconds` must be above 0.
  let phase = 0
  return envExp(n, tau).map((level, i) => {
    phase += (2 * Math.PI * from * (to / from) ** Math.min(1, i / SR / seconds)) / SR
    return Math.sin(phase) * level
  })
}

/** A deep hit: a low tone that sinks, a body and a crack. */
export function impact(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 1.2))
  const sub = sinking(n, p.n("subF", 120), p.n("subEnd", 42), p.n("subGlide", 0.12), p.n("subTau", 0.32))
  const sound = normalizePeak(sub, p.n("subDb", 0))

  const amps = p.list("bodyAmps", [1, 0.5, 0.25])
  const body = modes(n, rng, p.list("bodyFreqs", [140, 260, 410]), amps, p.list("bodyTaus", [0.18, 0.1, 0.06]))
  // The struck body is cut to `n` samples before it is normalized, so its level is set by the part
  // that is kept.
  place(sound, normalizePeak(strike(body, rng, 0.004, 0.6).subarray(0, n), p.n("bodyDb", -4)), 0)

  const crackDb = p.n("crackDb", -6)
  if (crackDb > -49) {
    const frequency = p.n("crackF", 2200)
    place(sound, snap(n, rng, frequency, frequency, p.n("crackMs", 6) / 1000, 0.0002), 0, gainOf(crackDb))
  }

  // Saturation comes after the mix, so the layers drive it together and changing one level also
  // changes how the others are coloured.
  return finish(highpass(saturate(sound, p.n("satDb", 4)), 24), rng, {
    hp: 0,
    lp: 20_000,
    roomWet: p.n("roomWet", 0.16),
    rt60: p.n("rt60", 0.7),
    width: p.n("width", 0.2),
    endDb: -55,
    fadeS: 0.02,
  })
}

/** A short hit that lands on a cut. */
export function cutHit(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.3))
  const sub = sinking(n, p.n("subF", 225), p.n("subEnd", 46), p.n("subGlide", 0.05), p.n("subTau", 0.12))
  // The tone is brought to full scale first, which makes `subGain` its peak in the mix whatever
  // its pitch and decay.
  const sound = place(new Float32Array(n), normalizePeak(sub, 0), 0, p.n("subGain", 0.8))

  const kick = p.n("kick", 0.6)
  if (kick > 0.02) place(sound, thump(n, p.n("kickF", 175), p.n("kickTau", 0.035)), 0, kick)

  const punch = p.n("punch", 1)
  if (punch > 0.02) {
    place(sound, strike(modes(n, rng, [375, 620], [1, 0.5], [0.045, 0.03]), rng, 0.002, 0.6), 0, 0.4 * punch)
  }

  const click = p.n("click", 0.16)
  const clickF = p.n("clickF", 1226)
  if (click > 0.02) place(sound, snap(n, rng, clickF, clickF, 0.0025, 0.0002), 0, click)

  // Only the room, its decay and the width come from the parameters here: the spread below puts
  // the fixed `hp` and `lp` back over whatever `finishingOf` read.
  const room = finishingOf(p, { hp: 30, lp: 18_000, roomWet: 0.1, rt60: 0.22, width: 0.12 })
  return finish(sound, rng, { ...room, hp: 30, lp: 18_000 })
}

/** Weight that sinks away. */
export function subDrop(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 1))
  const sound = sinking(n, p.n("f0", 120), p.n("f1", 34), p.n("glide", 0.25), p.n("tau", 0.3))
  const clickDb = p.n("clickDb", -18)
  if (clickDb > -49) place(sound, snap(n, rng, 1800, 7000, 0.002, 0.0002), 0, gainOf(clickDb))
  return finish(sound, rng, { hp: 25, lp: 12_000, roomWet: 0.05, rt60: 0.2, width: 0.05, endDb: -55 })
}

/** Knuckles on something solid. */
export function knock(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.3))
  const amps = p.list("amps", [1, 0.55, 0.3, 0.15])
  const body = modes(n, rng, p.list("freqs", [210, 430, 690, 980]), amps, p.list("taus", [0.09, 0.06, 0.04, 0.025]))
  const struck = strike(body, rng, p.n("contactS", 0.003), p.n("bright", 0.5))
  // This envelope multiplies modes that already decay by themselves, so a longer value in `taus`
  // is still held back by `tau`.
  const sound = softEnv(n, p.n("onset", 0.002), p.n("tau", 0.09), 0, 1, p.n("dcurve", 1.2))
  return finish(
    sound.map((level, i) => level * struck[i]!),
    rng,
    finishingOf(p, { hp: 80, lp: 12_000, roomWet: 0.14, rt60: 0.18, width: 0.15 }),
  )
}

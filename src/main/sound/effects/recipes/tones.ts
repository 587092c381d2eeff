/*
 * Builds short pitched sounds from a soft envelope and a tonal source. Two recipes pass the
 * envelope into `tone` along with a pitch track that moves from sample to sample; the other two
 * multiply it with a ringing body afterwards. Noise or weight is then mixed into the same buffer
 * where a recipe has it, and `finish` adds the filters and room, whose defaults a preset can
 * replace through `finishingOf`.
 */
import { bell, gainOf, nOf, peakOf, place, SR } from "../dsp"
import { finish } from "../finish"
import type { Params } from "../params"
import type { Rng } from "../rng"
import { burst, followNoise, glide, modes, type Partial, softEnv, strike, thump, tone } from "../tonal"
import { finishingOf } from "./recipe"

// Small sounds with a pitch.

/** A bubble that bursts: a tone that slides onto its pitch, with breath and a little weight. */
export function uiPop(p: Params, rng: Rng) {
  const [onset, hold, tau] = [p.n("onset", 0.0236), p.n("hold", 0.0147), p.n("tau", 0.041)]
  // Leaves seven time constants for the decay, after which a plain exponential is down to about
  // 0.001. The defaults give 0.0236 + 0.0147 + 0.287 + 0.01, about 0.335 s; a long `tau` is
  // stopped at 0.8 s.
  const n = nOf(Math.min(0.8, onset + hold + 7 * tau + 0.01))
  const env = softEnv(n, onset, tau, hold, p.n("curve", 2.45), p.n("dcurve", 2.12))
  const track = glide(n, p.n("f0", 370), p.n("bend", 0.7), p.n("ptau", 0.0075))
  // `hdec` governs the second and third harmonics together, the third with 1.5 times its value.
  // The partial at 1.72 is off the harmonic series and has its own setting.
  const decay = p.n("hdec", 1)
  const partials: Partial[] = [
    [2, p.n("h2", 0.57), decay],
    [3, p.n("h3", 0.35), 1.5 * decay],
    [p.n("m2r", 1.72), p.n("m2", 0.66), p.n("m2dec", 1.43)],
  ]
  const sound = tone(track, rng, partials, env)

  const breathDb = p.n("breath", -14)
  if (breathDb > -59) place(sound, followNoise(n, rng, track, p.n("bq", 3.6), env), 0, gainOf(breathDb))

  const thumpDb = p.n("thump", -15.7)
  if (thumpDb > -59) {
    const weight = thump(n, p.n("thumpF", 129), Math.max(0.012, 0.6 * tau), Math.max(0.002, 0.5 * onset))
    // The weight is set relative to the peak of tone and breath together, so it must come after
    // both. At -15.7 dB it gets about 0.16 of that peak.
    place(sound, weight, 0, peakOf(sound) * gainOf(thumpDb))
  }
  return finish(sound, rng, finishingOf(p, { hp: 112, lp: 3530, roomWet: 0.15, rt60: 0.1, width: 0.1 }))
}

/** A chime. */
export function notify(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.5))
  const tau = p.n("tau", 0.16)
  const rung = bell(p.n("f0", 1822), n, rng, { decay: tau, bright: p.n("bright", 0.6) })
  const sound = softEnv(n, p.n("att", 0.003), tau, p.n("hold", 0.032), 1, p.n("dcurve", 1))
  return finish(
    sound.map((level, i) => level * rung[i]!),
    rng,
    finishingOf(p, { hp: 200, lp: 16_000, roomWet: 0.12, rt60: 0.25, width: 0.12 }),
  )
}

/** A bar that a mallet hits. */
export function mallet(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.7))
  const f0 = p.n("f0", 440)
  // The defaults give 440, 1716 and 4048 Hz. `amps` and `taus` are matched to these by position,
  // and a preset that replaces only `ratios` keeps the default lists for both.
  const freqs = p.list("ratios", [1, 3.9, 9.2]).map((ratio) => f0 * ratio)
  const body = modes(n, rng, freqs, p.list("amps", [1, 0.35, 0.12]), p.list("taus", [0.35, 0.12, 0.05]), 0.002)
  const struck = strike(body, rng, p.n("contactS", 0.002), p.n("bright", 0.4))
  const sound = softEnv(n, p.n("onset", 0.002), p.n("tau", 0.35))
  return finish(
    sound.map((level, i) => level * struck[i]!),
    rng,
    finishingOf(p, { hp: 120, lp: 14_000, roomWet: 0.12, rt60: 0.3, width: 0.25 }),
  )
}

/** A drop of water: the pitch rises as the bubble gets smaller. */
export function drip(p: Params, rng: Rng) {
  const n = nOf(p.n("dur", 0.25))
  const [f0, rise, rtau] = [p.n("f0", 700), p.n("riseSt", 12), p.n("rtau", 0.012)]
  // The pitch closes in on its goal exponentially. By default it starts at 700 Hz, is near 1085 Hz
  // after 12 ms and approaches 1400 Hz, twelve semitones up. The minimum for `rtau` avoids
  // dividing by zero.
  const track = new Float32Array(n).map(
    (_, i) => f0 * 2 ** ((rise / 12) * (1 - Math.exp(-i / SR / Math.max(rtau, 1e-4)))),
  )
  const env = softEnv(n, p.n("onset", 0.003), p.n("tau", 0.035), 0, 1, 1.2)
  const sound = tone(track, rng, [[2.4, 0.25, 1.6]], env)
  // The burst is centred on three times the starting pitch, so it moves along when a preset
  // changes `f0`.
  place(sound, burst(n, rng, 3 * f0, 0.004, 0.0004), 0, p.n("plink", 0.25))
  return finish(sound, rng, finishingOf(p, { hp: 200, lp: 12_000, roomWet: 0.18, rt60: 0.22, width: 0.1 }))
}

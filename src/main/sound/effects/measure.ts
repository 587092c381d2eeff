import { type Biquad, kWeighting } from "../../../shared/media/k-weighting"
import { gainOf, type Mono, peakOf, SR, type Stereo } from "./dsp"
import { spectrumPower } from "./spectrum"

// Agents place sounds that they can't hear, so each comes with what its samples tell.

export interface SoundMeasurement {
  /** Seconds. */
  duration: number
  /** When it begins to be heard, in seconds. */
  onset: number
  /** When it is loudest, in seconds. */
  peak: number
  /** When it has died away, in seconds. */
  end: number
  /** How long it takes to rise, in milliseconds. */
  attack: number
  /** The loudest 0.4 s, in LUFS. */
  lufs: number
  /** The largest sample, in dBFS. */
  peakDb: number
  /** How bright it is: the middle of its spectrum, in Hz. */
  centroid: number
}

interface Window {
  width: number
  hop: number
}

const ONSET_RANGE_DB = 30
const TAIL_RANGE_DB = 50
const ONSET_WINDOW: Window = { width: 48, hop: 12 }
const LEVEL_WINDOW: Window = { width: 240, hop: 48 }
const ATTACK_BLOCK = 12
const ATTACK_MIN_BLOCKS = 4
const LOUDNESS_WINDOW = 19_200
const CLIP_LEVEL = 0.999
const DC_LIMIT = 0.002
const EDGE_LIMIT = 0.25

export function measure(channels: Stereo): SoundMeasurement {
  const sound = mixdown(channels)
  const duration = sound.length / SR
  const fine = levels(sound, ONSET_WINDOW)
  const heard = largest(fine) * gainOf(-ONSET_RANGE_DB)
  const coarse = levels(sound, LEVEL_WINDOW)
  const loudest = largest(coarse)
  const gone = loudest * gainOf(-TAIL_RANGE_DB)
  const { width, hop } = LEVEL_WINDOW
  return {
    duration,
    onset: (fine.findIndex((level) => level >= heard) * ONSET_WINDOW.hop) / SR,
    peak: (coarse.indexOf(loudest) * hop + width / 2) / SR,
    end: Math.min(duration, (coarse.findLastIndex((level) => level >= gone) * hop + width) / SR),
    attack: attack(sound),
    lufs: lufs(channels),
    peakDb: sound.length > 0 ? 20 * Math.log10(Math.max(peakOf(...channels), 1e-9)) : Number.NEGATIVE_INFINITY,
    centroid: centroid(sound),
  }
}

/** What would sound broken. */
export function audit(channels: Stereo): string[] {
  const sound = mixdown(channels)
  if (sound.length === 0) return ["The sound is empty: it has no samples."]
  const peak = peakOf(...channels)
  const mean = sound.reduce((sum, sample) => sum + sample, 0) / sound.length
  const clicks = "is far from zero and will click."
  const findings: [isWrong: boolean, warning: string][] = [
    [peak >= CLIP_LEVEL, `The sound clips: it reaches ${(20 * Math.log10(peak)).toFixed(1)} dBFS.`],
    [Math.abs(mean) > DC_LIMIT, `The sound sits off centre: its DC offset is ${mean.toFixed(4)}.`],
    [Math.abs(sound[0]!) > EDGE_LIMIT, `The sound starts abruptly: its first sample ${clicks}`],
    [Math.abs(sound.at(-1)!) > EDGE_LIMIT, `The sound ends abruptly: its last sample ${clicks}`],
  ]
  return findings.flatMap(([isWrong, warning]) => (isWrong ? [warning] : []))
}

const mixdown = ([left, right]: Stereo): Mono => left.map((sample, i) => (sample + right[i]!) / 2)

/** The level of each window of a sound. The last window is the last whole one. */
function levels(sound: Mono, { width, hop }: Window): Float64Array {
  const count = Math.ceil(Math.max(1, sound.length - width + 1) / hop)
  return Float64Array.from({ length: count }, (_, window) => rms(sound, window * hop, width))
}

function rms(sound: Mono, from: number, length: number): number {
  const to = Math.min(sound.length, from + length)
  let energy = 0
  for (let i = from; i < to; i++) energy += sound[i]! ** 2
  return to > from ? Math.sqrt(energy / (to - from)) : 0
}

const largest = (values: Float64Array): number => values.reduce((most, value) => Math.max(most, value), 0)

/** How long the sound takes from a tenth to nine tenths of its height. */
function attack(sound: Mono): number {
  const count = Math.floor(sound.length / ATTACK_BLOCK)
  if (count < ATTACK_MIN_BLOCKS) return 0
  const blocks = Float64Array.from({ length: count }, (_, block) => rms(sound, block * ATTACK_BLOCK, ATTACK_BLOCK))
  const envelope = blocks.map((level, i) => (level + blocks[Math.max(0, i - 1)]!) / 2)
  const top = largest(envelope)
  const risen = envelope.findIndex((level) => level >= 0.9 * top)
  const quiet = envelope.subarray(0, risen + 1).findLastIndex((level) => level < 0.1 * top)
  return ((risen - Math.max(0, quiet)) * ATTACK_BLOCK * 1000) / SR
}

/** The loudness of the loudest 0.4 s, or of a shorter sound as if silence followed it. */
function lufs([left, right]: Stereo): number {
  const power = weighted(left)
  for (const [i, sample] of weighted(right).entries()) power[i] = power[i]! ** 2 + sample ** 2
  let [sum, loudest] = [0, 0]
  for (let i = 0; i < power.length; i++) {
    sum += power[i]! - (power[i - LOUDNESS_WINDOW] ?? 0)
    loudest = Math.max(loudest, sum)
  }
  return -0.691 + 10 * Math.log10(loudest / LOUDNESS_WINDOW + 1e-24)
}

/** A channel as ears weigh it. */
function weighted(channel: Mono): Float64Array {
  const [shelf, highPass] = kWeighting(SR)
  return filtered(filtered(Float64Array.from(channel), shelf), highPass)
}

function filtered(sound: Float64Array, { b0, b1, b2, a1, a2 }: Biquad): Float64Array {
  let [s1, s2] = [0, 0]
  return sound.map((x) => {
    const y = b0 * x + s1
    s1 = b1 * x - a1 * y + s2
    s2 = b2 * x - a2 * y
    return y
  })
}

function centroid(sound: Mono): number {
  if (sound.length < 2) return 0
  const power = spectrumPower(sound)
  const binWidth = SR / (2 * power.length)
  let [sum, total] = [0, 0]
  for (let bin = 1; bin < power.length; bin++) {
    sum += bin * binWidth * power[bin]!
    total += power[bin]!
  }
  return total > 0 ? sum / total : 0
}

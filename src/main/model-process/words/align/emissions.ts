import type { Region } from "../timed-words"

// What the timing model hears: for each frame of 20 ms, how likely each letter is.

export interface Emissions {
  frames: number
  labelCount: number
  /** Log-probabilities: all labels of the first frame, then of the next. */
  data: Float32Array
}

/** Runs the model over samples at 16 kHz and gives its raw output, in frames as `frameCountFor` counts them. */
export type ModelRunner = (
  samples: Float32Array,
) => Promise<{ logits: Float32Array; frames: number; labelCount: number }>

const STRIDE = 320
const RECEPTIVE_FIELD = 400
/** The model never hears more than this and its context on both sides. */
const WINDOW = 20 * 16_000
const CONTEXT = 16_000

/** Farther from speech than this, a frame is silent. */
const SPEECH_MARGIN_US = 300_000
/** Letters that are heard cost up to 2, forced into silence 10 or more: this keeps misheard words out of long pauses. */
const SILENCE_PENALTY = 10

export const frameCountFor = (samples: number) =>
  samples < RECEPTIVE_FIELD ? 0 : Math.floor((samples - RECEPTIVE_FIELD) / STRIDE) + 1

/** The emissions of a stretch of any length, from as many runs of the model as it takes. */
export async function emissionsFor(run: ModelRunner, samples: Float32Array): Promise<Emissions> {
  const sound = normalizeSamples(samples)
  if (sound.length <= WINDOW + 2 * CONTEXT) {
    const { logits, frames, labelCount } = await run(sound)
    return logSoftmax(logits, frames, labelCount)
  }
  const frames = frameCountFor(sound.length)
  let labels = 0
  let stitched = new Float32Array()
  for (let start = 0; start < sound.length; start += WINDOW) {
    const end = Math.min(sound.length, start + WINDOW)
    const from = Math.max(0, start - CONTEXT)
    const { logits, frames: ran, labelCount } = await run(sound.slice(from, Math.min(sound.length, end + CONTEXT)))
    if (start === 0) {
      labels = labelCount
      stitched = new Float32Array(frames * labels)
    }
    const first = start / STRIDE
    const last = Math.min(Math.ceil(end / STRIDE), frames)
    const skipped = first - from / STRIDE
    if (skipped + last - first > ran) throw new Error("wav2vec2 window produced too few frames.")
    stitched.set(logits.subarray(skipped * labels, (skipped + last - first) * labels), first * labels)
  }
  return logSoftmax(stitched, frames, labels)
}

/** Zero mean and unit variance, as the model was trained. */
function normalizeSamples(samples: Float32Array): Float32Array {
  // Loops by number: on millions of samples others take several times as long.
  let sum = 0
  for (let i = 0; i < samples.length; i++) sum += samples[i]!
  const mean = sum / samples.length
  let squares = 0
  for (let i = 0; i < samples.length; i++) squares += (samples[i]! - mean) ** 2
  const scale = 1 / Math.sqrt(squares / samples.length + 1e-7)
  const normalized = new Float32Array(samples.length)
  for (let i = 0; i < samples.length; i++) normalized[i] = (samples[i]! - mean) * scale
  return normalized
}

function logSoftmax(logits: Float32Array, frames: number, labelCount: number): Emissions {
  const data = new Float32Array(frames * labelCount)
  for (let row = 0; row < data.length; row += labelCount) {
    let largest = Number.NEGATIVE_INFINITY
    for (let i = row; i < row + labelCount; i++) largest = Math.max(largest, logits[i]!)
    let sum = 0
    for (let i = row; i < row + labelCount; i++) sum += Math.exp(logits[i]! - largest)
    const total = largest + Math.log(sum)
    for (let i = row; i < row + labelCount; i++) data[i] = logits[i]! - total
  }
  return { frames, labelCount, data }
}

/** Makes letters dear where nobody speaks. The emissions cover a stretch of the recording; `speech` lies in order. */
export function penalizeSilence(
  emissions: Emissions,
  blank: number,
  span: Region,
  speech: readonly Region[],
): Emissions {
  const { frames, labelCount } = emissions
  const data = emissions.data.slice()
  const frameUs = (span.endUs - span.startUs) / frames
  let next = 0
  for (let frame = 0; frame < frames; frame++) {
    const startUs = span.startUs + frame * frameUs
    while (next < speech.length && speech[next]!.endUs + SPEECH_MARGIN_US <= startUs) next++
    const region = speech[next]
    if (region && region.startUs - SPEECH_MARGIN_US < startUs + frameUs) continue
    const row = frame * labelCount
    for (let label = 0; label < labelCount; label++) if (label !== blank) data[row + label]! -= SILENCE_PENALTY
  }
  return { frames, labelCount, data }
}

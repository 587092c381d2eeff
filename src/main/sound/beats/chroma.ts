import { Fft } from "../fft"
import { hann, loadFrame } from "./frames"
import { unitLength } from "./statistics"

// Which of the twelve notes sound, whatever their octave: a change of chord often marks a bar.

export const CHROMA_HOP = 2048
const CHROMA_FRAME = 4096
const PITCH_FROM_HZ = 60
const PITCH_TO_HZ = 2100
const MIDI_A4 = 69
const FRAMES_A_STEP = 25

/** One list of twelve strengths for each frame, from C up, of length 1 as a vector. */
export function* findChroma(samples: Float32Array, rate: number): Generator<void, Float32Array[]> {
  const firstBin = Math.ceil((PITCH_FROM_HZ * CHROMA_FRAME) / rate)
  const lastBin = Math.min(CHROMA_FRAME / 2, Math.floor((PITCH_TO_HZ * CHROMA_FRAME) / rate))
  const notes = Array.from({ length: lastBin + 1 }, (_, bin) => noteOf((bin * rate) / CHROMA_FRAME))
  const window = hann(CHROMA_FRAME)
  const fft = new Fft(CHROMA_FRAME)
  const [re, im] = [new Float64Array(CHROMA_FRAME), new Float64Array(CHROMA_FRAME)]
  const chroma: Float32Array[] = []
  for (let frame = 0; frame < Math.floor(samples.length / CHROMA_HOP); frame++) {
    if (frame % FRAMES_A_STEP === 0) yield
    loadFrame(samples, CHROMA_HOP * frame, window, re, im)
    fft.transform(re, im)
    const strengths = new Float32Array(12)
    for (let bin = firstBin; bin <= lastBin; bin++) {
      strengths[notes[bin]!]! += Math.sqrt(re[bin]! ** 2 + im[bin]! ** 2)
    }
    chroma.push(unitLength(strengths))
  }
  return chroma
}

function noteOf(hz: number): number {
  const note = Math.round(MIDI_A4 + 12 * Math.log2(hz / 440)) % 12
  return (note + 12) % 12
}

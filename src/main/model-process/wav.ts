/** Sound as models take it: one channel, full scale at 1. */
export interface Audio {
  sampleRate: number
  samples: Float32Array
}

export const SAMPLE_RATE = 16_000

const PCM = 1
const EXTENSIBLE = 65_534

interface Format {
  isPcm: boolean
  channels: number
  rate: number
  bits: number
}

/** Reads a WAV file with one channel of 16-bit samples at 16 kHz. */
export function readPcm16Wav(bytes: Uint8Array): Audio {
  // The bytes may be a view into a larger buffer, as Node's often are, so the offset and length
  // have to go along.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const idAt = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))
  if (bytes.length < 12 || idAt(0) !== "RIFF" || idAt(8) !== "WAVE") throw new Error("Audio is not a RIFF WAV file.")
  let format: Format | undefined
  for (let at = 12; at + 8 <= bytes.length; ) {
    const id = idAt(at)
    const stated = view.getUint32(at + 4, true)
    const start = at + 8
    const room = bytes.length - start
    // This comes before the check below on purpose: a data chunk may state more than the file
    // holds and is read to the file's end, while any other chunk that does so is an error.
    if (id === "data") return samplesOf(format, view, start, Math.min(stated, room))
    if (stated > room) throw new Error("WAV chunk extends past the end of the file.")
    if (id === "fmt ") format = readFormat(view, start, stated)
    // Chunks begin at even offsets: one of 5 bytes is followed by a filler byte, so the next is 6
    // further on.
    at = start + stated + (stated % 2)
  }
  throw new Error("WAV file has no data chunk.")
}

function readFormat(view: DataView, at: number, size: number): Format {
  if (size < 16) throw new Error("WAV fmt chunk is incomplete.")
  const tag = view.getUint16(at, true)
  // The extensible form keeps the real format tag at the start of its sub-format, 24 bytes in, and
  // needs 40 bytes in all.
  const isPcm = tag === PCM || (tag === EXTENSIBLE && size >= 40 && view.getUint16(at + 24, true) === PCM)
  const channels = view.getUint16(at + 2, true)
  return { isPcm, channels, rate: view.getUint32(at + 4, true), bits: view.getUint16(at + 14, true) }
}

function samplesOf(format: Format | undefined, view: DataView, at: number, size: number): Audio {
  if (!format) throw new Error("WAV data chunk appeared before fmt.")
  const { isPcm, channels, rate, bits } = format
  if (!isPcm || channels !== 1 || bits !== 16) {
    throw new Error(`Audio must be mono 16-bit PCM (got ${channels} channels and ${bits} bits).`)
  }
  if (rate !== SAMPLE_RATE) throw new Error(`Audio must be sampled at ${SAMPLE_RATE} Hz (got ${rate} Hz).`)
  // An odd byte at the end is half a sample and is dropped.
  const samples = new Float32Array(Math.floor(size / 2))
  for (let i = 0; i < samples.length; i++) samples[i] = view.getInt16(at + 2 * i, true) / 32_768
  return { sampleRate: rate, samples }
}

import { clamp } from "../../../shared/numbers"
import { writeFileAtomic } from "../../files/writing/write-file"
import { type Mono, SR } from "./dsp"

const HEADER_BYTES = 44
const SAMPLE_BYTES = 3
const FULL_SCALE = 2 ** 23 - 1
/** The file tells its size in 32 bits. */
const MOST_BYTES = 2 ** 32 - HEADER_BYTES

/** A WAV file with 24 bits for each sample, which keep quiet tails clean. The shortest channel decides its length. */
export function encodeWav(audio: readonly Mono[], sampleRate = SR): Uint8Array {
  const frames = Math.min(...audio.map(({ length }) => length))
  const frameBytes = audio.length * SAMPLE_BYTES
  const dataBytes = frames * frameBytes
  if (dataBytes > MOST_BYTES) throw new RangeError("The sound is too long for a WAV file, which holds 4 GB.")

  const file = Buffer.alloc(HEADER_BYTES + dataBytes)
  file.write("RIFF", 0, "latin1")
  file.writeUInt32LE(HEADER_BYTES - 8 + dataBytes, 4)
  file.write("WAVEfmt ", 8, "latin1")
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(audio.length, 22)
  file.writeUInt32LE(sampleRate, 24)
  file.writeUInt32LE(sampleRate * frameBytes, 28)
  file.writeUInt16LE(frameBytes, 32)
  file.writeUInt16LE(8 * SAMPLE_BYTES, 34)
  file.write("data", 36, "latin1")
  file.writeUInt32LE(dataBytes, 40)
  for (let frame = 0, at = HEADER_BYTES; frame < frames; frame++) {
    for (const channel of audio) {
      const sample = clamp(channel[frame]!, -1, 1) || 0
      file.writeIntLE(Math.round(sample * FULL_SCALE), at, SAMPLE_BYTES)
      at += SAMPLE_BYTES
    }
  }
  return file
}

/** Replaces what is at the path, never writes into it: a library's file may be a link to footage that must stay. */
export const writeWav = (path: string, audio: readonly Mono[], sampleRate = SR): Promise<void> =>
  writeFileAtomic(path, encodeWav(audio, sampleRate))

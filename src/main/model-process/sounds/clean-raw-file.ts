import { type FileHandle, open } from "node:fs/promises"
import { clamp } from "../../../shared/numbers"

// Cleans recordings of any length in windows. The model begins each one cold, so the end of the window before it covers
// its start.

const CHUNK_S = 30
const OVERLAP_S = 1
/** The model drops the last frame where it isn't full. */
const TAIL_PAD = 4096

/** The model: takes samples and gives them back clean. */
export type Clean = (samples: Float32Array) => Float32Array | Promise<Float32Array>
type Progress = (done: number, total: number) => void

/** Cleans one channel of 16-bit samples without a header from one file into another, and counts them. */
export async function cleanRawFile(
  input: string,
  output: string,
  rate: number,
  clean: Clean,
  onProgress?: Progress,
): Promise<number> {
  await using source = await open(input, "r")
  await using target = await open(output, "w")
  const total = Math.floor((await source.stat()).size / 2)
  const read = (start: number, length: number) => readSamples(source, start, length)
  const emit = (samples: Float32Array) => target.appendFile(pcmOf(samples))
  await cleanInChunks(read, total, rate, clean, emit, onProgress)
  return total
}

/** `read` gives as many samples as it is asked for, `emit` gets the clean ones in order, as many as there were. */
export async function cleanInChunks(
  read: (start: number, length: number) => Promise<Float32Array>,
  total: number,
  rate: number,
  clean: Clean,
  emit: (samples: Float32Array) => Promise<void>,
  onProgress: Progress = () => {},
): Promise<void> {
  const [hop, overlap] = [CHUNK_S * rate, OVERLAP_S * rate]
  const count = Math.max(1, Math.ceil((total - overlap) / hop))
  let tail = new Float32Array()
  for (let k = 0; k < count; k++) {
    const start = k * hop
    const length = Math.min(total - start, hop + overlap)
    const padded = new Float32Array(length + TAIL_PAD)
    padded.set(await read(start, length))
    const cleaned = new Float32Array(length)
    cleaned.set((await clean(padded)).subarray(0, length))
    for (const [i, before] of tail.entries()) {
      const weight = (i + 1) / tail.length
      cleaned[i] = before * (1 - weight) + cleaned[i]! * weight
    }
    const end = k === count - 1 ? length : hop
    tail = cleaned.slice(end)
    await emit(cleaned.subarray(0, end))
    onProgress(k + 1, count)
  }
}

async function readSamples(file: FileHandle, start: number, length: number): Promise<Float32Array> {
  const bytes = Buffer.alloc(length * 2)
  const { bytesRead } = await file.read(bytes, 0, bytes.length, start * 2)
  const samples = new Float32Array(length)
  for (let i = 0; i < Math.floor(bytesRead / 2); i++) samples[i] = bytes.readInt16LE(2 * i) / 32_768
  return samples
}

function pcmOf(samples: Float32Array): Buffer {
  const bytes = Buffer.alloc(samples.length * 2)
  for (const [i, sample] of samples.entries()) bytes.writeInt16LE(Math.round(clamp(sample, -1, 1) * 32_767), 2 * i)
  return bytes
}

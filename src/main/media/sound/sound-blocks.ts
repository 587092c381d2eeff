import pLimit from "p-limit"
import { invalidInput } from "../../../shared/failure"
import type { SoundBlock } from "../../../shared/media/sound-block"
import { MIX_RATE, SoundReader } from "./sound-reader"

// The sound that previews play, decoded as for exports. A clip asks for one second after the other, so its decoder stays
// where it is in the file.

/** So far behind and ahead of it a decoder still gives a block sooner than a new one. */
const BACK_S = 2
const MOST_SKIPPED = 4
const MOST_READERS = 32
/** Whoever plays asks every second. */
const IDLE_MS = 4000

interface OpenReader {
  file: string
  sound: SoundReader
  first: number
  next: number
  usedAt: number
  inTurn: ReturnType<typeof pLimit>
}

const readers = new Set<OpenReader>()
let closing: NodeJS.Timeout | undefined

/** A second of the file at `path`: the samples of both sides in turn, as 32-bit floats. */
export async function soundBlock(path: string, block: SoundBlock): Promise<Uint8Array> {
  const { rate, number } = block
  if (!(rate >= 0.01 && rate <= 100) || !Number.isSafeInteger(number) || number < 0) {
    throw invalidInput("A block of sound has a number from 0 on, and a rate from 0.01 to 100.")
  }
  const reader = readerFor(path, block)
  reader.next = number + 1
  reader.usedAt = performance.now()
  if (!closing) closeLater()
  try {
    const first = Math.round(reader.sound.frameAt(number * rate))
    const samples = await reader.inTurn(() => reader.sound.read(first, MIX_RATE))
    return new Uint8Array(samples.buffer)
  } catch (error) {
    close(reader)
    throw error
  }
}

function readerFor(path: string, { rate, channels, track, number }: SoundBlock): OpenReader {
  const file = `${rate} ${channels} ${track} ${path}`
  for (const reader of readers) {
    const { first, next } = reader
    const isNear = number >= Math.max(first, next - BACK_S) && number <= next + MOST_SKIPPED
    if (reader.file === file && isNear) return reader
  }
  const sound = new SoundReader({ path, rate, channels, track }, number * rate, BACK_S)
  const reader = { file, sound, first: number, next: number, usedAt: performance.now(), inTurn: pLimit(1) }
  if (readers.size >= MOST_READERS) {
    const [oldest] = [...readers].filter(isIdle).sort((a, b) => a.usedAt - b.usedAt)
    if (oldest) close(oldest)
  }
  readers.add(reader)
  return reader
}

/** Somebody waits for what another one reads. */
const isIdle = ({ inTurn }: OpenReader) => inTurn.activeCount === 0

function close(reader: OpenReader): void {
  readers.delete(reader)
  reader.sound.close()
}

function closeLater(): void {
  closing = setTimeout(() => {
    closing = undefined
    const now = performance.now()
    for (const reader of readers) {
      if (isIdle(reader) && now - reader.usedAt >= IDLE_MS) close(reader)
    }
    if (readers.size > 0) closeLater()
  }, IDLE_MS)
}

import type { ReadBytes } from "../../../../../shared/media/film-index"
import type { Film } from "./film"

/** Read at once: first little, to be there soon, and then enough for many frames. */
const FIRST_BYTES = 1 << 16
const MOST_BYTES = 1 << 20

/** Reads parts of a file from where it is served. */
export function bytesFrom(url: string): ReadBytes {
  return async (at, bytes, memory) => {
    const answer = await fetch(url, { headers: { range: `bytes=${at}-${at + bytes - 1}` } })
    // Behind the end of the file.
    if (answer.status === 416) return new Uint8Array()
    if (answer.status !== 206) throw new Error(`The film could not be read (${answer.status}).`)
    return memory ? readInto(memory, answer.body!, bytes) : new Uint8Array(await answer.arrayBuffer())
  }
}

async function readInto(
  memory: ArrayBuffer,
  body: ReadableStream<Uint8Array>,
  bytes: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const reader = body.getReader({ mode: "byob" })
  let filled = 0
  while (filled < bytes) {
    // The memory goes along with each question, and comes back with its answer.
    const { value, done } = await reader.read(new Uint8Array(memory, filled, bytes - filled))
    if (!value) throw new Error("The film's data ended early.")
    memory = value.buffer
    filled += value.length
    if (done) break
  }
  return new Uint8Array(memory, 0, filled)
}

interface Block {
  start: number
  end: number
  bytes: Promise<Uint8Array>
}

/** The data of a film's frames, read ahead of the decoder in blocks of which it holds two. */
export class FilmData {
  #blocks: Block[] = []
  #bytes = FIRST_BYTES
  /** Memory of earlier blocks: to fill fresh memory takes longer than to read. */
  readonly #spares: ArrayBuffer[] = []

  constructor(
    private readonly film: Film,
    private readonly read: ReadBytes,
  ) {}

  async sample(index: number): Promise<Uint8Array> {
    const { at, bytes } = this.film.data
    const [start, end] = [at[index]!, at[index]! + bytes[index]!]
    let block = this.#blocks.find((block) => block.start <= start && end <= block.end)
    if (!block) {
      block = this.#load(start, end)
      this.#keep(block)
    }
    if (block === this.#blocks.at(-1)) this.#keep(block, this.#load(block.end, block.end))
    const data = (await block.bytes).subarray(start - block.start, end - block.start)
    if (data.length < end - start) throw new Error("The film is cut short.")
    return data
  }

  #keep(...blocks: Block[]): void {
    const gone = this.#blocks.filter((block) => !blocks.includes(block))
    this.#blocks = blocks
    for (const { bytes } of gone) {
      bytes.then(
        ({ buffer }) => this.#spares.push(buffer as ArrayBuffer),
        () => {},
      )
    }
  }

  #load(start: number, end: number): Block {
    const last = Math.max(end, start + this.#bytes)
    this.#bytes = Math.min(2 * this.#bytes, MOST_BYTES)
    const spare = this.#spares.pop()
    const memory =
      spare && spare.byteLength >= last - start ? spare : new ArrayBuffer(Math.max(MOST_BYTES, last - start))
    const bytes = this.read(start, last - start, memory)
    // Whoever needs it hears of a failure.
    bytes.catch(() => {})
    return { start, end: last, bytes }
  }
}

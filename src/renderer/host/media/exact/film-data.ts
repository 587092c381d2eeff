import type { Film, ReadBytes } from "./film"

/** Read at once: first little, to be there soon, and then enough for many frames. */
const FIRST_BYTES = 1 << 16
const MOST_BYTES = 1 << 20

/** Reads parts of a file from where it is served. */
export function bytesFrom(url: string): ReadBytes {
  return async (at, bytes) => {
    const answer = await fetch(url, { headers: { range: `bytes=${at}-${at + bytes - 1}` } })
    // Behind the end of the file.
    if (answer.status === 416) return new Uint8Array()
    if (answer.status !== 206) throw new Error(`The film could not be read (${answer.status}).`)
    return new Uint8Array(await answer.arrayBuffer())
  }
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
      this.#blocks = [block]
    }
    if (block === this.#blocks.at(-1)) this.#blocks = [block, this.#load(block.end, block.end)]
    const data = (await block.bytes).subarray(start - block.start, end - block.start)
    if (data.length < end - start) throw new Error("The film is cut short.")
    return data
  }

  #load(start: number, end: number): Block {
    const last = Math.max(end, start + this.#bytes)
    this.#bytes = Math.min(2 * this.#bytes, MOST_BYTES)
    const bytes = this.read(start, last - start)
    // Whoever needs it hears of a failure.
    bytes.catch(() => {})
    return { start, end: last, bytes }
  }
}

// Large byte arrays cross in a file that a page and the main process both have open, far faster than a socket carries
// them. Each side has a half of its own there: it writes a part, says so, and writes over it once the other side has read it.

const HALF_BYTES = 8 << 20
/** Two of the largest parts fit into a half: one is written while the other is read. */
export const PART_BYTES = HALF_BYTES / 2
export const RING_BYTES = 2 * HALF_BYTES

/** What the main process says first, once it has the file open. */
export const RING_READY = "ready"

/** So many bytes of an array lie behind the last ones, or the oldest part has been read. */
export type Notice = { part: number; of: number } | "read"

export interface RingFile {
  read(into: Uint8Array, at: number): unknown
  write(from: Uint8Array, at: number): unknown
}

export interface RingEnd {
  side: "page" | "main"
  file: RingFile
  tell(notice: Notice): void
  /** Where an array of that size lands. */
  room(size: number): Uint8Array
  /** Gets each array whole, in the order in which they were sent. */
  deliver(bytes: Uint8Array): void
  /** The file can't be read or written any more; arrays on their way are lost. */
  fail(error: unknown): void
}

export class Ring {
  readonly #written: Half
  readonly #heard: Half
  #sending = Promise.resolve()
  #receiving = Promise.resolve()
  #arriving?: { bytes: Uint8Array; filled: number }

  constructor(private readonly end: RingEnd) {
    const halves = [new Half(0), new Half(HALF_BYTES)] as const
    const [own, other] = end.side === "page" ? halves : halves.toReversed()
    this.#written = own!
    this.#heard = other!
  }

  send(bytes: Uint8Array): void {
    for (const part of partsOf(bytes)) this.sendPart(part, bytes.length)
  }

  /** Settles once the part's memory is free for something else. */
  sendPart(part: Uint8Array, of: number): Promise<void> {
    this.#sending = this.#sending.then(() => this.#write(part, of))
    this.#sending.catch(this.end.fail)
    return this.#sending
  }

  hear(notice: Notice): void {
    if (notice === "read") {
      this.#written.free()
    } else {
      this.#receiving = this.#receiving.then(() => this.#read(notice))
      this.#receiving.catch(this.end.fail)
    }
  }

  async #write(part: Uint8Array, of: number): Promise<void> {
    const at = this.#written.next(part.length)
    await this.#written.isFree(at, part.length)
    await this.end.file.write(part, at)
    this.end.tell({ part: part.length, of })
  }

  async #read({ part, of }: { part: number; of: number }): Promise<void> {
    this.#arriving ??= { bytes: this.end.room(of), filled: 0 }
    const { bytes, filled } = this.#arriving
    await this.end.file.read(bytes.subarray(filled, filled + part), this.#heard.next(part))
    this.end.tell("read")
    this.#arriving.filled += part
    if (this.#arriving.filled < of) return
    this.#arriving = undefined
    this.end.deliver(bytes)
  }
}

/** Parts follow each other, and begin anew where the rest is too short: so both sides know where each one lies. */
class Half {
  #end: number
  #unread: { at: number; end: number }[] = []
  #freed = () => {}

  constructor(private readonly start: number) {
    this.#end = start
  }

  next(length: number): number {
    const at = this.#end + length > this.start + HALF_BYTES ? this.start : this.#end
    this.#end = at + length
    return at
  }

  /** Waits until nobody has to read any more what lies there, and takes it. */
  async isFree(at: number, length: number): Promise<void> {
    const end = at + length
    while (this.#unread.some((part) => part.at < end && at < part.end)) {
      await new Promise<void>((freed) => {
        this.#freed = freed
      })
    }
    this.#unread.push({ at, end })
  }

  free(): void {
    this.#unread.shift()
    this.#freed()
  }
}

/** An array in pieces that are small enough, and of one size; an empty one is one empty piece. */
export function partsOf(bytes: Uint8Array): Uint8Array[] {
  const count = Math.max(1, Math.ceil(bytes.length / PART_BYTES))
  const size = Math.ceil(bytes.length / count)
  return Array.from({ length: count }, (_, i) => bytes.subarray(i * size, (i + 1) * size))
}

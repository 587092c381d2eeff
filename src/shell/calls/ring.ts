// Large byte arrays cross in a file that a page and the main process both have open, far faster than a socket carries
// them. Each side has slots of its own there: it fills one, says so, and gets it back once the other side has read it.

const SLOTS = 3
/** A frame of a 1080p film fits into one: each slot costs a dozen messages between processes. */
export const SLOT_BYTES = 3 << 20
/** The size of the file: the page's slots, then the main process's. */
export const RING_BYTES = 2 * SLOTS * SLOT_BYTES

/** What the main process says first, once it has the file open. */
export const RING_READY = "ready"

/** A part of an array lies in a slot, or the slot is free again. */
export type Notice = { slot: number; part: number; of: number } | { free: number }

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
  readonly #free = Array.from({ length: SLOTS }, (_, slot) => slot)
  #freed?: () => void
  #sending = Promise.resolve()
  #receiving = Promise.resolve()
  #arriving?: { bytes: Uint8Array; filled: number }

  constructor(private readonly end: RingEnd) {}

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
    if ("free" in notice) {
      this.#free.push(notice.free)
      this.#freed?.()
    } else {
      this.#receiving = this.#receiving.then(() => this.#read(notice))
      this.#receiving.catch(this.end.fail)
    }
  }

  async #write(part: Uint8Array, of: number): Promise<void> {
    const slot = await this.#freeSlot()
    await this.end.file.write(part, place(this.end.side, slot))
    this.end.tell({ slot, part: part.length, of })
  }

  async #freeSlot(): Promise<number> {
    if (this.#free.length === 0) {
      await new Promise<void>((freed) => {
        this.#freed = freed
      })
    }
    return this.#free.pop()!
  }

  async #read({ slot, part, of }: { slot: number; part: number; of: number }): Promise<void> {
    this.#arriving ??= { bytes: this.end.room(of), filled: 0 }
    const { bytes, filled } = this.#arriving
    await this.end.file.read(bytes.subarray(filled, filled + part), place(other(this.end.side), slot))
    this.end.tell({ free: slot })
    this.#arriving.filled += part
    if (this.#arriving.filled < of) return
    this.#arriving = undefined
    this.end.deliver(bytes)
  }
}

/** An array in pieces that fit into a slot; an empty one is one empty piece. */
export function partsOf(bytes: Uint8Array): Uint8Array[] {
  const count = Math.max(1, Math.ceil(bytes.length / SLOT_BYTES))
  return Array.from({ length: count }, (_, i) => bytes.subarray(i * SLOT_BYTES, (i + 1) * SLOT_BYTES))
}

function place(side: RingEnd["side"], slot: number): number {
  return (side === "page" ? slot : SLOTS + slot) * SLOT_BYTES
}

function other(side: RingEnd["side"]): RingEnd["side"] {
  return side === "page" ? "main" : "page"
}

/*
 * Decompresses bzip2 piece by piece, so neither file is ever whole in memory. The decoder pulls
 * single bytes from Input and pushes them into Output, and each turns these into file calls of up
 * to 1 MiB.
 */
import { closeSync, openSync, readSync, writeSync } from "node:fs"
import Bunzip from "seek-bzip"

const PIECE = 1 << 20

/** Decompresses a file into another. It holds its thread until it is done. */
export function unbzip({ from, to }: { from: string; to: string }): void {
  const [source, target] = [openSync(from, "r"), openSync(to, "w")]
  try {
    const output = new Output(target)
    Bunzip.decode(new Input(source), output)
    // Writes what is left below a full piece: of 2.5 MiB, `writeByte` has drained two pieces, and
    // the last half would be missing without this.
    output.drain()
  } finally {
    closeSync(source)
    closeSync(target)
  }
}

class Input extends Bunzip.Stream {
  readonly #piece = new Uint8Array(PIECE)
  #length = 0
  #position = 0

  constructor(private readonly file: number) {
    super()
  }

  override readByte(): number {
    // Compared with what was read, not with PIECE, as a read may bring less.
    if (this.#position === this.#length) {
      this.#length = readSync(this.file, this.#piece)
      this.#position = 0
      if (this.#length === 0) throw new Error("The archive breaks off.")
    }
    return this.#piece[this.#position++]!
  }
}

class Output extends Bunzip.Stream {
  readonly #piece = new Uint8Array(PIECE)
  #length = 0

  constructor(private readonly file: number) {
    super()
  }

  override writeByte(byte: number): void {
    this.#piece[this.#length++] = byte
    if (this.#length === PIECE) this.drain()
  }

  drain(): void {
    writeSync(this.file, this.#piece, 0, this.#length)
    this.#length = 0
  }
}

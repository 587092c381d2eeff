import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"
import { open } from "node:fs/promises"
import { Readable } from "node:stream"
import type { ReadableStream as WebStream } from "node:stream/web"
import { reasonOf } from "../../../shared/text/plain-words"
import { about } from "./disk-errors"

interface Receiving {
  /** Leaves off once there is more. */
  most?: number
  algorithm?: "sha256" | "sha512"
  /** The file holds the beginning already. */
  goesOn?: boolean
  /** Hears of each piece how much there is by now. */
  onBytes?(received: number): void
  signal?: AbortSignal
}

/**
 * Writes what a server sends to a file. Gives what that holds then, as its length and its sum in hexadecimal digits, for
 * whoever knows what it should be.
 */
export async function receive(
  body: ReadableStream<Uint8Array>,
  path: string,
  { most = Number.POSITIVE_INFINITY, algorithm = "sha256", goesOn = false, onBytes, signal }: Receiving = {},
): Promise<{ bytes: number; sum: string }> {
  // Held from the start, as Node.js hangs up on an answer that waits unread. Nor does one that has arrived whole always
  // hear of the signal.
  const pieces = Readable.fromWeb(body as WebStream, { signal })
  // Thrown where they are read.
  pieces.on("error", () => {})
  const hash = createHash(algorithm)
  let bytes = 0
  const count = (piece: Uint8Array) => {
    hash.update(piece)
    bytes += piece.length
  }
  try {
    if (goesOn) {
      for await (const piece of createReadStream(path, { signal })) count(piece)
      onBytes?.(bytes)
    }
    await using file = await open(path, goesOn ? "a" : "w")
    for await (const piece of pieces) {
      await file.appendFile(piece)
      count(piece)
      // Leaving the loop hangs up.
      if (bytes > most) break
      onBytes?.(bytes)
    }
    // It is moved into place next, and a power cut must not leave it there without its bytes.
    await file.sync()
  } catch (error) {
    signal?.throwIfAborted()
    throw about(path, error)
  } finally {
    pieces.destroy()
  }
  return { bytes, sum: hash.digest("hex") }
}

/** Says which file a broken connection was about. */
export function brokenOff(name: string, error: unknown): unknown {
  if (!(error instanceof TypeError && error.cause)) return error
  const why = reasonOf(error).replace(/\.?$/, ".")
  return new Error(`Download of ${name} broke off: ${why}`, { cause: error })
}

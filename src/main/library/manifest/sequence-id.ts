/*
 * Builds a 16-digit hex id without reading any frame's content: the order of the list counts, the
 * folder doesn't.
 */
import { createHash } from "node:crypto"
import { stat } from "node:fs/promises"
import { basename } from "node:path"
import { ifMissing } from "../../files/if-missing"

/** Names a sequence by its frames' names and sizes. */
export async function sequenceId(frames: readonly string[]): Promise<string> {
  const hash = createHash("sha256").update("seq\n")
  // A missing frame counts as 0 bytes instead of failing.
  const sizes = await Promise.all(frames.map((frame) => stat(frame).then(({ size }) => size, ifMissing(0))))
  for (const [index, frame] of frames.entries()) hash.update(`${basename(frame)}:${sizes[index]}\n`)
  return hash.digest("hex").slice(0, 16)
}

// What one recording of plain samples has for itself, read from the parts around them.

import { createHash } from "node:crypto"
import { open } from "node:fs/promises"
import { extname } from "node:path"
import { bytesAt } from "../upright"
import type { Clip } from "./clip"

/** Nothing for a file of which only ffprobe can tell what it is. */
export async function openSound(path: string, size: number): Promise<Clip | undefined> {
  if (extname(path).toLowerCase() !== ".wav") return undefined
  const likeness = createHash("sha256").update("wav")
  const texts: string[] = []
  let [bytesPerSecond, played] = [0, 0]
  const file = await open(path)
  try {
    const head = await bytesAt(file, 0, 12)
    // One that was copied in part is looked at more closely.
    if (head.toString("latin1", 0, 4) !== "RIFF" || head.readUInt32LE(4) + 8 !== size) return undefined
    for (let at = 12; at < size; ) {
      const part = await bytesAt(file, at, 8)
      const [name, length] = [part.toString("latin1", 0, 4), part.readUInt32LE(4)]
      at += 8
      if (name === "fmt ") {
        const format = await bytesAt(file, at, length)
        bytesPerSecond = format.readUInt32LE(8)
        likeness.update(format)
      } else if (name === "LIST" && length < MOST_BYTES) {
        for (const [name, text] of notesIn(await bytesAt(file, at, length))) {
          likeness.update(name)
          texts.push(text)
        }
      } else if (name === "data") played = length
      else if (!EMPTY.test(name)) return undefined
      at += length + (length % 2)
    }
  } catch {
    return undefined
  } finally {
    await file.close()
  }
  const seconds = played / bytesPerSecond
  const microseconds = Math.round(seconds * 1e6)
  if (!(microseconds > 0)) return undefined
  return {
    likeness: likeness.digest("hex"),
    own: {
      duration: microseconds / 1e6,
      bitrate: Math.floor((size * 8e6) / microseconds),
      tracks: [{ duration: Number(seconds.toFixed(6)) }],
    },
    counted: {},
    texts,
  }
}

const MOST_BYTES = 2 ** 16

/** Room that was left, and how many samples there are, which the format tells as well. */
const EMPTY = /^(JUNK|junk|PAD |fact)$/

/** Fails for a list of something else. */
function* notesIn(list: Buffer): Generator<[name: string, text: string]> {
  if (list.toString("latin1", 0, 4) !== "INFO") throw new RangeError("It lists no notes.")
  for (let at = 4; at + 8 <= list.length; ) {
    const length = list.readUInt32LE(at + 4)
    yield [list.toString("latin1", at, at + 4), list.toString("utf8", at + 8, at + 8 + length).replace(/\0.*$/s, "")]
    at += 8 + length + (length % 2)
  }
}

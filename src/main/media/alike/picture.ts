// What one picture has for itself, read from what stands before its pixels.

import { createHash } from "node:crypto"
import { type FileHandle, open } from "node:fs/promises"
import { extname } from "node:path"
import { bytesAt, isOnItsSide, orientationOf } from "../upright"
import type { Clip } from "./clip"

/** Gives each part before the pixels, and the size with the last one. */
type Parts = AsyncGenerator<{ part: Buffer; size?: [width: number, height: number] }>

const READERS: Record<string, (file: FileHandle) => Parts> = { ".jpg": jpegParts, ".jpeg": jpegParts, ".png": pngParts }

/** It counts as a clip of one frame. Nothing for one of which only ffprobe can tell what it is. */
export async function openPicture(path: string, bytes: number): Promise<Clip | undefined> {
  const kind = extname(path).toLowerCase()
  const parts = READERS[kind]
  if (!parts) return undefined
  const orientation = await orientationOf(path)
  const likeness = createHash("sha256").update(`${kind} ${orientation}`)
  let size: [number, number] = [0, 0]
  const file = await open(path)
  try {
    for await (const { part, size: told = size } of parts(file)) {
      likeness.update(part)
      size = told
    }
  } catch {
    return undefined
  } finally {
    await file.close()
  }
  const [codedWidth, codedHeight] = size
  if (!codedWidth || !codedHeight) return undefined
  const [width, height] = isOnItsSide(orientation) ? [codedHeight, codedWidth] : size
  const bitrate = kind === ".png" ? undefined : bytes * 8 * FPS
  return {
    likeness: likeness.digest("hex"),
    own: { width, height, bitrate, tracks: [{ width, height, codedWidth, codedHeight }] },
    counted: {},
    texts: [],
  }
}

/** ffprobe takes a picture for a film at this rate. */
const FPS = 25

/** Where a picture was taken, and with what, changes nothing of how it is read. */
const NOTES = /^(Exif|http|MPF|Photoshop)/

async function* jpegParts(file: FileHandle): Parts {
  for (let at = 2; ; ) {
    const marker = (await bytesAt(file, at, 2)).readUInt16BE()
    const length = (await bytesAt(file, at + 2, 2)).readUInt16BE()
    if (marker < 0xffc0) throw new RangeError("No part begins here.")
    const part = await bytesAt(file, at + 4, length - 2)
    at += 2 + length
    // Tables, which are another for each picture.
    if (marker === 0xffc4 || marker === 0xffdb || marker === 0xffdd) continue
    if (marker <= 0xffcf) {
      const size: [number, number] = [part.readUInt16BE(3), part.readUInt16BE(1)]
      yield { part: Buffer.from([marker & 0xff, ...part.fill(0, 1, 5)]), size }
      return
    }
    if (!NOTES.test(part.toString("latin1", 0, 10))) yield { part }
  }
}

const MOST_BYTES = 2 ** 22

async function* pngParts(file: FileHandle): Parts {
  for (let at = 8; ; ) {
    const head = await bytesAt(file, at, 8)
    const name = head.toString("latin1", 4)
    if (name === "IDAT") return
    // One that moves.
    if (name === "acTL") throw new RangeError("It has more than one frame.")
    const length = head.readUInt32BE()
    if (length > MOST_BYTES) throw new RangeError("No part begins here.")
    const part = await bytesAt(file, at + 8, length)
    at += 12 + length
    const size: [number, number] | undefined =
      name === "IHDR" ? [part.readUInt32BE(0), part.readUInt32BE(4)] : undefined
    if (name !== "eXIf" && name !== "tIME")
      yield { part: Buffer.concat([head.subarray(4), size ? part.subarray(8) : part]), size }
  }
}

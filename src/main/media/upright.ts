// How a camera held a picture. It writes that beside the pixels, and whoever shows them turns them upright. ffmpeg does so
// only with some kinds of pictures, and with others from one of its versions on: so it is told how, the same for all.

import { type FileHandle, open } from "node:fs/promises"
import { ifUnusable } from "../files/if-missing"

/** As Exif counts them: 1 is upright, and from 5 on the picture lies on its side. */
export type Orientation = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8

export const isOnItsSide = (orientation: number) => orientation > 4

/** What brings a picture upright that was held so. */
export const UPRIGHT: Record<number, string[]> = {
  2: ["hflip"],
  3: ["hflip", "vflip"],
  4: ["vflip"],
  5: ["transpose=cclock_flip"],
  6: ["transpose=clock"],
  7: ["transpose=clock_flip"],
  8: ["transpose=cclock"],
}

/** Of a JPEG, PNG or TIFF; of others browsers take no note. */
export async function orientationOf(path: string): Promise<Orientation> {
  const file = await open(path)
  try {
    const head = await bytesAt(file, 0, 12)
    const signature = head.toString("latin1", 0, 4)
    if (signature === "II*\0" || signature === "MM\0*") return await fromTiff(file, 0)
    if (signature === "\x89PNG") return await fromPng(file)
    return head.readUInt16BE(0) === 0xffd8 ? await fromJpeg(file) : 1
  } catch (error) {
    // It ends before its numbers do.
    return ifUnusable(1 as const)(error)
  } finally {
    await file.close()
  }
}

/** Segments with their lengths stand before the pixels. */
async function fromJpeg(file: FileHandle): Promise<Orientation> {
  for (let at = 2; ; ) {
    const head = await bytesAt(file, at, 10)
    const marker = head.readUInt16BE(0)
    if (marker === 0xffe1 && head.toString("latin1", 4, 8) === "Exif") return fromTiff(file, at + 10)
    if (marker < 0xffc0 || marker === 0xffda) return 1
    at += 2 + head.readUInt16BE(2)
  }
}

async function fromPng(file: FileHandle): Promise<Orientation> {
  for (let at = 8; ; ) {
    const head = await bytesAt(file, at, 8)
    const name = head.toString("latin1", 4, 8)
    if (name === "eXIf") return fromTiff(file, at + 8)
    if (name === "IEND") return 1
    at += 12 + head.readUInt32BE(0)
  }
}

const ORIENTATION = 0x112

/** Exif is a TIFF without pixels. Places in it are counted from its start. */
async function fromTiff(file: FileHandle, start: number): Promise<Orientation> {
  const head = await bytesAt(file, start, 8)
  const isLittle = head.toString("latin1", 0, 2) === "II"
  const short = (bytes: Buffer, at: number) => (isLittle ? bytes.readUInt16LE(at) : bytes.readUInt16BE(at))
  const list = start + (isLittle ? head.readUInt32LE(4) : head.readUInt32BE(4))
  const count = short(await bytesAt(file, list, 2), 0)
  const entries = await bytesAt(file, list + 2, count * 12)
  for (let at = 0; at < entries.length; at += 12) {
    if (short(entries, at) !== ORIENTATION) continue
    const value = short(entries, at + 8)
    return value >= 1 && value <= 8 ? (value as Orientation) : 1
  }
  return 1
}

/** Fails where the file ends before. */
export async function bytesAt(file: FileHandle, at: number, length: number): Promise<Buffer> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(length), 0, length, at)
  if (bytesRead < length) throw new RangeError("The file ends here.")
  return buffer
}

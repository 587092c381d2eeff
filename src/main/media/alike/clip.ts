// What one clip has for itself, read from its index, and what it shares with those that the same camera wrote.

import { createHash } from "node:crypto"
import { type FileHandle, open } from "node:fs/promises"
import { extname } from "node:path"
import { standardRate } from "../../../shared/frame-rate"
import { type Box, editOf, findIndex, kindOf, timescaleOf, topBoxes } from "../../../shared/media/film-index"
import type { ProbeResult, ProbeTrack } from "../../../shared/media/probe"
import { ifUnreadable } from "../../files/if-missing"
import { SLACK_S } from "../file-end"
import { takeTexts, timecodeOf } from "./notes"

export interface Clip {
  /** Names all that clips have to share. */
  likeness: string
  /** What each has for itself. */
  own: Partial<Omit<ProbeResult, "tracks">> & { tracks: Partial<ProbeTrack>[] }
  /** Tags that are kept as numbers. */
  counted: { creation_time?: string; timecode?: string }
  /** Texts of its tags, in their order. */
  texts: string[]
}

const FILMS = /^\.(mp4|m4v|mov|m4a)$/i

/** Nothing for a file of which only ffprobe can tell what it is. */
export async function openClip(path: string, size: number): Promise<Clip | undefined> {
  if (!FILMS.test(extname(path))) return undefined
  const file = await open(path).catch(ifUnreadable(undefined))
  try {
    return file && (await readClip(file, size, extname(path).toLowerCase()))
  } catch {
    // A damaged index ends before its numbers do.
    return undefined
  } finally {
    await file?.close()
  }
}

async function readClip(file: FileHandle, size: number, kind: string): Promise<Clip | undefined> {
  const read = async (position: number, length: number) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), { position })
    return buffer.subarray(0, bytesRead)
  }
  const likeness = createHash("sha256").update(kind)
  let end = 0
  for await (const { name, at, bytes } of topBoxes(read)) {
    end = at + bytes
    if (name === "ftyp") likeness.update(await read(at, bytes))
    else if (name !== "mdat" && name !== "moov" && name !== "free" && name !== "wide") return undefined
  }
  const index = await findIndex(read)
  // One that was copied in part is looked at more closely.
  if (end !== size || !index) return undefined
  const header = index.at("mvhd")!
  const microseconds = Math.round((lengthOf(header) * 1e6) / timescaleOf(header))
  const tracks = tracksOf(index, microseconds / 1e6)
  const clock = index.all("trak").find((track) => kindOf(track) === "tmcd")
  const timecode = clock && (await timecodeOf(clock, read))
  const created = header.view.getUint8(0) === 1 ? Number(header.view.getBigUint64(4)) : header.view.getUint32(4)
  const texts: string[] = []
  const notes = index.children().filter(([name]) => NOTES.test(name))
  const rest = Buffer.concat(notes.flatMap(([name, box]) => [Buffer.from(name), takeTexts(name, box, texts)]))
  // Of a text that stands there twice it couldn't be told which one makes the tag.
  if (!tracks || microseconds === 0 || (clock && !timecode) || texts.some((text) => rest.includes(text)))
    return undefined
  const numbers = shared(index.children().filter(([name]) => !NOTES.test(name)))
  return {
    likeness: likeness
      .update(numbers)
      .update(rest)
      .update(String([created > 0, ...tracks.map(({ fps }) => Math.round(standardRate(fps) ?? 0))]))
      .digest("hex"),
    own: { duration: microseconds / 1e6, bitrate: Math.floor((size * 8 * 1e6) / microseconds), tracks },
    counted: {
      ...(created > 0 && {
        creation_time: new Date((created - SINCE_1904_S) * 1000).toISOString().replace("Z", "000Z"),
      }),
      ...(timecode && { timecode }),
    },
    texts,
  }
}

const NOTES = /^(udta|meta)$/

/** These containers count from the year 1904. */
const SINCE_1904_S = 2_082_844_800

function lengthOf({ view }: Box): number {
  return view.getUint8(0) === 1 ? Number(view.getBigUint64(24)) : view.getUint32(16)
}

/** Pictures, sound, the camera's clock, and what else it wrote down as it went. */
const KINDS = /^(vide|soun|tmcd|meta)$/

/** Of other tracks no pace is told. */
const isPlayed = (track: Box) => /^(vide|soun)$/.test(kindOf(track) ?? "")

/** Nothing where ffprobe has more to tell than stands in the tables. */
function tracksOf(index: Box, filmS: number): Partial<ProbeTrack>[] | undefined {
  const tracks: Partial<ProbeTrack>[] = []
  const kinds: string[] = []
  let playedS = 0
  const scale = timescaleOf(index.at("mvhd")!)
  for (const track of index.all("trak")) {
    const kind = kindOf(track) ?? ""
    const edit = editOf(track, index)
    // To choose among several sounds, they have to be heard.
    const isOneTooMany = /^(soun|tmcd)$/.test(kind) && kinds.includes(kind)
    if (!KINDS.test(kind) || isOneTooMany || !edit || edit.begin) return undefined
    const numbers = numbersOf(track, Math.round(edit.end * scale), scale)
    if (!numbers) return undefined
    if (isPlayed(track)) playedS = Math.max(playedS, numbers.duration!)
    kinds.push(kind)
    tracks.push(numbers)
  }
  // One whose pictures and sound end early may be damaged.
  return playedS < filmS - SLACK_S ? undefined : tracks
}

/** Formats whose index holds all that there is to know of the pictures. */
const SET_UP = /^(avc1|hvc1)$/

const formatOf = (samples: Box) => samples.at("stsd")!.children(8)[0]![0]

/** What ffprobe makes of a track's tables. `played` is how much of it plays, in units of the film. */
function numbersOf(track: Box, played: number, filmScale: number): Partial<ProbeTrack> | undefined {
  const samples = track.at("mdia", "minf", "stbl")!
  const header = track.at("mdia", "mdhd")!
  const scale = timescaleOf(header)
  const runs = samples.at("stts")!.table(2)
  const isPicture = kindOf(track) === "vide"
  // Other formats tell of their pictures in the pictures themselves.
  if (isPicture && !SET_UP.test(formatOf(samples))) return undefined
  let counted = 0
  for (let run = 0; run < runs.length; run += 2) counted += runs[run]! * runs[run + 1]!
  const sizes = samples.at("stsz")!.view
  const [same, count] = [sizes.getUint32(4), sizes.getUint32(8)]
  let bytes = same * count
  if (!same) for (let i = 0; i < count; i++) bytes += sizes.getUint32(12 + 4 * i)
  const length = Math.min(counted, lengthOf(header))
  const fps = isPicture ? ratioOf(count * scale, counted) : undefined
  // Where the frames come unevenly, ffprobe works out another rate, which counts if the average is none that cameras have.
  if (isPicture && !(fps && (isEven(runs) || standardRate(fps)))) return undefined
  return {
    duration: Number((Math.min(length, Math.round((played * scale) / filmScale)) / scale).toFixed(6)),
    bitrate: Math.floor((bytes * 8 * scale) / length),
    packetCount: count || undefined,
    ...(fps && { fps }),
  }
}

/** The last frame may stand for longer. */
const isEven = (runs: ArrayLike<number>) => runs.length === 2 || (runs.length === 4 && runs[2] === 1)

/** Nothing for one that ffprobe would round, since its numbers are too large. */
function ratioOf(a: number, b: number): number | undefined {
  let [divisor, rest] = [a, b]
  while (rest > 0) [divisor, rest] = [rest, divisor % rest]
  return Math.max(a, b) / divisor < 2 ** 31 ? a / b : undefined
}

/** Tables of samples, and where those lie. */
const TABLES = /^(stsz|stsc|stco|co64|stss|sdtp|sbgp|free)$/
const HOLDERS = /^(trak|mdia|minf|stbl|edts)$/

/** All of these boxes but what each clip has for itself. */
function shared(boxes: [name: string, box: Box][], isPaced = true): Buffer {
  const parts = boxes.map(([name, box]) => {
    if (TABLES.test(name) || (name === "stts" && !(isPaced && isEven(box.table(2))))) return Buffer.from(name)
    const bytes = HOLDERS.test(name)
      ? shared(box.children(), name === "trak" ? isPlayed(box) : isPaced)
      : withoutOwn(name, Buffer.from(box.bytes()))
    return Buffer.concat([Buffer.from(name), bytes])
  })
  return Buffer.concat(parts)
}

function withoutOwn(name: string, bytes: Buffer): Buffer {
  const isLong = bytes[0] === 1
  switch (name) {
    // When it was made, and how long it is.
    case "mvhd":
    case "mdhd":
      return isLong ? bytes.fill(0, 4, 20).fill(0, 24, 32) : bytes.fill(0, 4, 12).fill(0, 16, 20)
    case "tkhd":
      return isLong ? bytes.fill(0, 4, 20).fill(0, 28, 36) : bytes.fill(0, 4, 12).fill(0, 20, 24)
    case "elst": {
      const [first, step, length] = isLong ? [8, 20, 8] : [8, 12, 4]
      for (let at = first; at < bytes.length; at += step) {
        // Of an empty one the length is when the track begins.
        if (bytes.readInt32BE(at + length) !== -1) bytes.fill(0, at, at + length)
      }
      return bytes
    }
    // The pace of the frames, and by how much the first one is late.
    case "stts":
    case "ctts":
      return bytes.subarray(12, 16)
    case "stsd":
      // Behind the numbers of a clock stands the name of the reel.
      return bytes.toString("latin1", 12, 16) === "tmcd" ? bytes.subarray(12, 42) : withoutRates(bytes)
    default:
      return bytes
  }
}

/** Encoders note how many bits they took for each second. */
function withoutRates(formats: Buffer): Buffer {
  const rates = formats.indexOf("btrt")
  if (rates > 0) formats.fill(0, rates + 4, rates + 16)
  const sound = formats.indexOf("esds")
  // Each part has a number, its length in bytes that go on while their first bit is set, and what it holds.
  const behindLength = (at: number) => {
    while (formats[at]! & 0x80) at++
    return at + 1
  }
  if (sound > 0) {
    const setup = behindLength(behindLength(sound + 9) + 4)
    formats.fill(0, setup + 2, setup + 13)
  }
  return formats
}

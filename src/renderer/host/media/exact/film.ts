// The index of an MP4 or QuickTime film: where each frame's data lies and when the frame shows. It is read by hand since
// the known libraries make an object of every frame, 50 MB for an hour at 60 frames a second; here that is 5.

import { LATE_FRAME_S } from "../../../../shared/time"

/** A film that the browser can decode. Frames are numbered in the order in which they show. */
export interface Film {
  config: VideoDecoderConfig
  width: number
  height: number
  /** By how many quarters the picture is turned clockwise to stand upright. */
  turns: number
  /** When each frame begins, in seconds of the film. */
  times: Float64Array
  /** Which sample of the data holds each frame. */
  samples: Uint32Array
  /** The samples in the order in which they are decoded: which frame each is, and where it lies in the file. */
  data: { frame: Uint32Array; at: Float64Array; bytes: Uint32Array; isKey: Uint8Array }
}

/** Reads bytes of the file, into that memory if there is some; fewer come at its end. */
export type ReadBytes = (at: number, bytes: number, memory?: ArrayBuffer) => Promise<Uint8Array>

/** More than any film's index takes. */
const MOST_INDEX_BYTES = 256 << 20

/** Nothing for a file that only ffmpeg can read. */
export async function openFilm(read: ReadBytes): Promise<Film | undefined> {
  const index = await findIndex(lookingAhead(read))
  try {
    return index && readIndex(index)
  } catch (error) {
    // A damaged index ends before its numbers do.
    if (error instanceof RangeError) return undefined
    throw error
  }
}

/** Read at once: each question takes its time, however little it asks for, and most indexes are smaller. */
const LOOK_BYTES = 64 << 10

function lookingAhead(read: ReadBytes): ReadBytes {
  let start = 0
  let seen: Uint8Array = new Uint8Array()
  return async (at, bytes) => {
    if (at < start || at + bytes > start + seen.length) {
      seen = await read(at, Math.max(bytes, LOOK_BYTES))
      start = at
    }
    return seen.subarray(at - start, at - start + bytes)
  }
}

/** What a film consists of; anything else is another kind of file. */
const BOXES = /^(ftyp|moov|mdat|free|skip|wide|uuid|meta|pnot)$/

/** Goes from box to box: the index lies before or behind the data. */
async function findIndex(read: ReadBytes): Promise<Box | undefined> {
  for (let at = 0; ; ) {
    const head = await read(at, 16)
    if (head.length < 8) return undefined
    const view = new DataView(head.buffer, head.byteOffset, head.length)
    const name = nameAt(view, 4)
    const isLong = view.getUint32(0) === 1
    const bytes = isLong ? Number(view.getBigUint64(8)) : view.getUint32(0)
    if (bytes < 8 || !BOXES.test(name)) return undefined
    if (name !== "moov") {
      at += bytes
      continue
    }
    if (bytes > MOST_INDEX_BYTES) return undefined
    const box = await read(at, bytes)
    return new Box(new DataView(box.buffer, box.byteOffset + (isLong ? 16 : 8), bytes - (isLong ? 16 : 8)))
  }
}

class Box {
  constructor(readonly view: DataView) {}

  /** The boxes inside with that name; `skip` are the bytes before the first one. */
  all(name: string, skip = 0): Box[] {
    const { view } = this
    const found: Box[] = []
    for (let at = skip; at + 8 <= view.byteLength; ) {
      const bytes = view.getUint32(at)
      if (bytes < 8) break
      if (nameAt(view, at + 4) === name)
        found.push(new Box(new DataView(view.buffer, view.byteOffset + at + 8, bytes - 8)))
      at += bytes
    }
    return found
  }

  /** The box at the end of a path of names. */
  at(...path: string[]): Box | undefined {
    return path.reduce<Box | undefined>((box, name) => box?.all(name)[0], this)
  }

  bytes(): Uint8Array {
    const { buffer, byteOffset, byteLength } = this.view
    return new Uint8Array(buffer, byteOffset, byteLength)
  }

  /** The numbers of a table: first how many rows there are, and then one row after the other, `columns` numbers each. */
  table(columns: number): Uint32Array {
    const count = this.view.getUint32(4) * columns
    if (8 + 4 * count > this.view.byteLength) throw new RangeError("The table is cut short.")
    return Uint32Array.from({ length: count }, (_, i) => this.view.getUint32(8 + 4 * i))
  }
}

const nameAt = (view: DataView, at: number) => String.fromCharCode(...[0, 1, 2, 3].map((i) => view.getUint8(at + i)))

function readIndex(index: Box): Film | undefined {
  // Films that are recorded piece by piece have their index spread over the file.
  if (index.at("mvex")) return undefined
  const track = index.all("trak").find((track) => kindOf(track) === "vide")
  const samples = track?.at("mdia", "minf", "stbl")
  const format = samples && readFormat(samples.at("stsd")!)
  const turns = track && turnsOf(track.at("tkhd")!)
  const edit = track && editOf(track, index)
  if (!samples || !format || turns === undefined || !edit) return undefined
  const { at, bytes } = placesOf(samples)
  const shown = showTimes(samples, at.length)
  const order = Uint32Array.from(shown.keys()).sort((a, b) => shown[a]! - shown[b]!)
  const frame = new Uint32Array(order.length)
  for (const [number, sample] of order.entries()) frame[sample] = number
  const scale = timescaleOf(track.at("mdia", "mdhd")!)
  const times = Float64Array.from(order, (sample) => shown[sample]! / scale + edit.offset)
  if (times.length === 0 || times.at(-1)! >= edit.end) return undefined
  // The first frame behind a cut is shown at the cut, wherever in the frame that lies.
  const late = edit.begin === undefined ? 0 : (times.find((time) => time > edit.begin! - 1e-6) ?? 0) - edit.begin
  const start = late + Math.min(...index.all("trak").map((track) => startOf(track, index)))
  return {
    ...format,
    turns,
    times: times.map((time) => time - start),
    samples: order,
    data: { frame, at, bytes, isKey: keysOf(samples, at.length) },
  }
}

function kindOf(track: Box): string | undefined {
  const handler = track.at("mdia", "hdlr")
  return handler && nameAt(handler.view, 8)
}

/** When a track begins. The film's own time begins with its first track. */
function startOf(track: Box, index: Box): number {
  if (!["vide", "soun"].includes(kindOf(track) ?? "")) return Number.POSITIVE_INFINITY
  const edit = editOf(track, index)
  if (edit?.begin !== undefined) return edit.begin
  const samples = track.at("mdia", "minf", "stbl")!
  const first = showTimes(samples, Math.min(64, samples.at("stsz")!.view.getUint32(8)))
  return first.length === 0 ? Number.POSITIVE_INFINITY : Math.min(...first) / timescaleOf(track.at("mdia", "mdhd")!)
}

/** Only H.264, the one format that every browser decodes and most cameras write. */
function readFormat(descriptions: Box): Pick<Film, "config" | "width" | "height"> | undefined {
  const entries = ["avc1", "avc3"].flatMap((name) => descriptions.all(name, 8))
  const [entry] = entries
  const setup = entry?.all("avcC", 78)[0]
  if (!entry || !setup || descriptions.view.getUint32(4) !== 1) return undefined
  const pixel = entry.all("pasp", 78)[0]
  if (pixel && pixel.view.getUint32(0) !== pixel.view.getUint32(4)) return undefined
  const description = setup.bytes()
  const codec = `avc1.${Array.from(description.subarray(1, 4), (byte) => byte.toString(16).padStart(2, "0")).join("")}`
  const [width, height] = [entry.view.getUint16(24), entry.view.getUint16(26)]
  return { config: { codec, description, codedWidth: width, codedHeight: height }, width, height }
}

/** From the picture's matrix; nothing where it does more than turn. */
function turnsOf(header: Box): number | undefined {
  const at = header.view.getUint8(0) === 1 ? 52 : 40
  const [a, b, c, d] = [0, 4, 12, 16].map((i) => header.view.getInt32(at + i) / 0x10000)
  const turns = ["1,0,0,1", "0,1,-1,0", "-1,0,0,-1", "0,-1,1,0"].indexOf([a, b, c, d].map((n) => n! + 0).join())
  return turns < 0 ? undefined : turns
}

function timescaleOf(header: Box): number {
  return header.view.getUint32(header.view.getUint8(0) === 1 ? 20 : 12)
}

interface Edit {
  /** What the edit adds to the times of the track's samples, in seconds. */
  offset: number
  begin?: number
  end: number
}

/** A track may be held back, and its beginning cut off. Nothing for one that plays in any other way. */
function editOf(track: Box, index: Box): Edit | undefined {
  const list = track.at("edts", "elst")
  if (!list) return { offset: 0, end: Number.POSITIVE_INFINITY }
  const { view } = list
  const isLong = view.getUint8(0) === 1
  let begin = 0
  let edit: Edit | undefined
  for (let i = 0; i < view.getUint32(4); i++) {
    const at = 8 + i * (isLong ? 20 : 12)
    const length = (isLong ? Number(view.getBigUint64(at)) : view.getUint32(at)) / timescaleOf(index.at("mvhd")!)
    const from = isLong ? Number(view.getBigInt64(at + 8)) : view.getInt32(at + 4)
    const rate = view.getInt32(at + (isLong ? 16 : 8))
    if (edit || (from >= 0 && rate !== 0x10000)) return undefined
    if (from < 0) begin += length
    else {
      const offset = begin - from / timescaleOf(track.at("mdia", "mdhd")!)
      edit = { offset, begin, end: length > 0 ? begin + length : Number.POSITIVE_INFINITY }
    }
  }
  return edit
}

/** Where the data of each sample lies: samples come in chunks, and the same number of them in a run of chunks. */
function placesOf(samples: Box): { at: Float64Array; bytes: Uint32Array } {
  const sizes = samples.at("stsz")!.view
  const [same, count] = [sizes.getUint32(4), sizes.getUint32(8)]
  if (!same && 12 + 4 * count > sizes.byteLength) throw new RangeError("The sizes are cut short.")
  const bytes = Uint32Array.from({ length: count }, (_, i) => same || sizes.getUint32(12 + 4 * i))
  const long = samples.at("co64")?.table(2)
  const chunks = long
    ? Float64Array.from({ length: long.length / 2 }, (_, i) => long[2 * i]! * 2 ** 32 + long[2 * i + 1]!)
    : Float64Array.from(samples.at("stco")!.table(1))
  const runs = samples.at("stsc")!.table(3)
  const at = new Float64Array(count)
  let sample = 0
  for (let run = 0; run < runs.length; run += 3) {
    const last = runs[run + 3] ?? chunks.length + 1
    for (let chunk = runs[run]!; chunk < last && sample < count; chunk++) {
      let place = chunks[chunk - 1]!
      for (let i = 0; i < runs[run + 1]! && sample < count; i++) {
        at[sample] = place
        place += bytes[sample++]!
      }
    }
  }
  return { at, bytes }
}

/** When each sample shows, in the track's own units. */
function showTimes(samples: Box, count: number): Float64Array {
  const times = new Float64Array(count)
  const durations = samples.at("stts")!.table(2)
  let sample = 0
  let time = 0
  for (let run = 0; run < durations.length; run += 2) {
    for (let i = 0; i < durations[run]! && sample < count; i++) {
      times[sample++] = time
      time += durations[run + 1]!
    }
  }
  const delays = samples.at("ctts")?.table(2) ?? []
  sample = 0
  for (let run = 0; run < delays.length; run += 2) {
    // Some are negative, whatever the version says.
    for (let i = 0; i < delays[run]! && sample < count; i++) times[sample++]! += delays[run + 1]! | 0
  }
  return times
}

/** Without a table every sample can be decoded by itself. */
function keysOf(samples: Box, count: number): Uint8Array {
  const keys = samples.at("stss")?.table(1)
  const isKey = new Uint8Array(count).fill(keys ? 0 : 1)
  for (const key of keys ?? []) isKey[key - 1] = 1
  return isKey
}

/** The frame on screen at a second of the film: it stays until the next one begins, and the last one for ever. */
export function frameAt({ times }: Film, time: number): number {
  let [low, high] = [0, times.length - 1]
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (times[middle]! <= time + LATE_FRAME_S) low = middle
    else high = middle - 1
  }
  return low
}

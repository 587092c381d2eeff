// The index of an MP4 or QuickTime film: a tree of boxes with tables. It is read by hand since the known libraries make an
// object of every frame, 50 MB for an hour at 60 frames a second; here that is 5.

/** Reads bytes of the file, into that memory if there is some; fewer come at its end. */
export type ReadBytes = (at: number, bytes: number, memory?: ArrayBuffer) => Promise<Uint8Array>

/** More than any film's index takes. */
const MOST_INDEX_BYTES = 256 << 20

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

interface TopBox {
  name: string
  at: number
  bytes: number
  /** The bytes before what is in it. */
  head: number
}

/** The boxes that a film consists of, one after the other, as far as they are some. */
export async function* topBoxes(bytesOf: ReadBytes): AsyncGenerator<TopBox> {
  for (let at = 0; ; ) {
    const head = await bytesOf(at, 16)
    if (head.length < 8) return
    const view = new DataView(head.buffer, head.byteOffset, head.length)
    const name = nameAt(view, 4)
    const isLong = view.getUint32(0) === 1
    const bytes = isLong ? Number(view.getBigUint64(8)) : view.getUint32(0)
    if (bytes < 8 || !BOXES.test(name)) return
    yield { name, at, bytes, head: isLong ? 16 : 8 }
    at += bytes
  }
}

/** The index lies before or behind the data. */
export async function findIndex(bytesOf: ReadBytes): Promise<Box | undefined> {
  const read = lookingAhead(bytesOf)
  for await (const { name, at, bytes, head } of topBoxes(read)) {
    if (name !== "moov") continue
    return bytes > MOST_INDEX_BYTES ? undefined : new Box(viewOf(await read(at, bytes), head))
  }
}

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array, from: number) =>
  new DataView(buffer, byteOffset + from, byteLength - from)

export class Box {
  constructor(readonly view: DataView) {}

  /** The boxes inside with their names; `skip` are the bytes before the first one. */
  children(skip = 0): [name: string, box: Box][] {
    const { view } = this
    const found: [string, Box][] = []
    for (let at = skip; at + 8 <= view.byteLength; ) {
      const bytes = view.getUint32(at)
      if (bytes < 8) break
      found.push([nameAt(view, at + 4), new Box(new DataView(view.buffer, view.byteOffset + at + 8, bytes - 8))])
      at += bytes
    }
    return found
  }

  all(name: string, skip = 0): Box[] {
    return this.children(skip).flatMap(([other, box]) => (other === name ? [box] : []))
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

export function kindOf(track: Box): string | undefined {
  const handler = track.at("mdia", "hdlr")
  return handler && nameAt(handler.view, 8)
}

/** When a track begins. The film's own time begins with its first track. */
export function startOf(track: Box, index: Box): number {
  if (!["vide", "soun"].includes(kindOf(track) ?? "")) return Number.POSITIVE_INFINITY
  const edit = editOf(track, index)
  if (edit?.begin !== undefined) return edit.begin
  const samples = track.at("mdia", "minf", "stbl")!
  const first = showTimes(samples, Math.min(64, samples.at("stsz")!.view.getUint32(8)))
  return first.length === 0 ? Number.POSITIVE_INFINITY : Math.min(...first) / timescaleOf(track.at("mdia", "mdhd")!)
}

export function timescaleOf(header: Box): number {
  return header.view.getUint32(header.view.getUint8(0) === 1 ? 20 : 12)
}

interface Edit {
  /** What the edit adds to the times of the track's samples, in seconds. */
  offset: number
  begin?: number
  end: number
}

/** A track may be held back, and its beginning cut off. Nothing for one that plays in any other way. */
export function editOf(track: Box, index: Box): Edit | undefined {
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

/** When each sample shows, in the track's own units. */
export function showTimes(samples: Box, count: number): Float64Array {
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
export function keysOf(samples: Box, count: number): Uint8Array {
  const keys = samples.at("stss")?.table(1)
  const isKey = new Uint8Array(count).fill(keys ? 0 : 1)
  for (const key of keys ?? []) isKey[key - 1] = 1
  return isKey
}

// A film whose frames the browser decodes one by one: where each frame's data lies, and when the frame shows.

import {
  type Box,
  editOf,
  findIndex,
  keysOf,
  kindOf,
  type ReadBytes,
  showTimes,
  startOf,
  timescaleOf,
} from "../../../../../shared/media/film-index"
import { LATE_FRAME_S } from "../../../../../shared/time"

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

/** Nothing for a file that only ffmpeg can read. */
export async function openFilm(read: ReadBytes): Promise<Film | undefined> {
  const index = await findIndex(read)
  try {
    return index && readIndex(index)
  } catch (error) {
    // A damaged index ends before its numbers do.
    if (error instanceof RangeError) return undefined
    throw error
  }
}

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

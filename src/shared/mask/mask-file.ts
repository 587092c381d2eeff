// Mask files hold one object's mask for every frame of a tracked stretch of video. Any frame can be read by itself.

import { invalidInput } from "../failure"
import { shownFrame } from "../frame-rate"
import { isRecord } from "../is-record"
import { ByteList, readField, writeField } from "./stream"

export interface MaskFrame {
  field: Int8Array
  score: number
  iou: number
}

export interface MaskHeader {
  /** Cells across and down. */
  gridWidth: number
  gridHeight: number
  /** Of the video, in pixels. */
  width: number
  height: number
  /** Frames per second of the mask's own timeline. */
  frameRate: number
  recipe?: MaskRecipe
  frameCount: number
}

/** How the mask was made. */
export interface MaskRecipe {
  /** The model's repository. */
  model: string
  /** The path of the video. */
  source: string
  /** The video's frame that is the file's first. */
  first: number
  /** The video's frame that the points are on. */
  seedFrame: number
  /** From 0 to 1 across and down. Labels: 1 includes, 0 excludes, 2 and 3 are a box's top left and bottom right. */
  points: { x: number; y: number; label: number }[]
  strokes?: unknown[]
}

// A file begins with "PLMK", its revision, three zeros and the size of the header, which follows as JSON. Then come the
// sizes of all frames' streams, all scores, all IoUs, and the streams. Numbers are little-endian.
const SIGNATURE = [0x50, 0x4c, 0x4d, 0x4b]
const REVISION = 1
const PREAMBLE = 12
/** Bytes of one frame in the three columns. */
const COLUMNS = 12

/** The bytes of a file. A frame without a mask is null. */
export function encodeMask(
  header: Omit<MaskHeader, "frameCount">,
  frames: readonly (MaskFrame | null | undefined)[],
): Uint8Array {
  const count = frames.length
  const metadata = new TextEncoder().encode(JSON.stringify({ ...header, frameCount: count }))
  const columns = new DataView(new ArrayBuffer(COLUMNS * count))
  const streams = new ByteList()
  for (const [i, frame] of frames.entries()) {
    if (!frame) continue
    const start = streams.length
    writeField(frame.field, streams)
    columns.setUint32(4 * i, streams.length - start, true)
    columns.setFloat32(4 * (count + i), frame.score, true)
    columns.setFloat32(4 * (2 * count + i), frame.iou, true)
  }
  const file = new Uint8Array(PREAMBLE + metadata.length + columns.byteLength + streams.length)
  file.set([...SIGNATURE, REVISION])
  new DataView(file.buffer).setUint32(8, metadata.length, true)
  file.set(metadata, PREAMBLE)
  file.set(new Uint8Array(columns.buffer), PREAMBLE + metadata.length)
  file.set(streams.bytes, file.length - streams.length)
  return file
}

export function isMaskFile(bytes: Uint8Array): boolean {
  return SIGNATURE.every((byte, i) => bytes[i] === byte)
}

/** An opened file. It reads from the bytes that it was given, which must not change. */
export class MaskFile {
  readonly header: MaskHeader
  readonly #columns: DataView
  /** Where each frame's stream begins, and where the last one ends. */
  readonly #starts: Float64Array
  readonly #bytes: Uint8Array

  private constructor(bytes: Uint8Array, header: MaskHeader, columnsAt: number) {
    const { frameCount } = header
    this.header = header
    this.#bytes = bytes
    this.#columns = new DataView(bytes.buffer, bytes.byteOffset + columnsAt, COLUMNS * frameCount)
    this.#starts = new Float64Array(frameCount + 1).fill(columnsAt + COLUMNS * frameCount)
    for (let i = 0; i < frameCount; i++) this.#starts[i + 1] = this.#starts[i]! + this.#columns.getUint32(4 * i, true)
  }

  /** Throws a sentence for what is no mask file or a damaged one. */
  static read(bytes: Uint8Array): MaskFile {
    if (bytes.length < PREAMBLE || !isMaskFile(bytes)) throw refusal("Not a mask file this version of Pelmor can read")
    const revision = bytes[4]
    if (revision !== REVISION) {
      throw refusal(`This mask uses layout revision ${revision}, and Pelmor reads revision ${REVISION}`)
    }
    const columnsAt = PREAMBLE + new DataView(bytes.buffer, bytes.byteOffset).getUint32(8, true)
    if (columnsAt > bytes.length) throw refusal("This mask file is cut short inside its metadata")
    const header = readHeader(new TextDecoder().decode(bytes.subarray(PREAMBLE, columnsAt)))
    if (columnsAt + COLUMNS * header.frameCount > bytes.length) {
      throw refusal("This mask file is cut short inside its frame columns")
    }
    return new MaskFile(bytes, header, columnsAt)
  }

  get frameCount(): number {
    return this.header.frameCount
  }

  /** Whether there is a mask for that frame. */
  has(frame: number): boolean {
    return this.#starts[frame + 1]! > this.#starts[frame]!
  }

  score(frame: number): number {
    return this.#column(1, frame)
  }

  iou(frame: number): number {
    return this.#column(2, frame)
  }

  /** Fills `output` with the frame's cells. False, and the output left alone, for a frame without a mask. */
  field(frame: number, output: Int8Array): boolean {
    if (!this.has(frame)) return false
    const { gridWidth, gridHeight } = this.header
    const stream = this.#bytes.subarray(this.#starts[frame], this.#starts[frame + 1])
    readField(stream, output.subarray(0, gridWidth * gridHeight))
    return true
  }

  /** The frame that shows at a time of the mask's own timeline: each holds until the next one starts. */
  frameAt(seconds: number): number {
    return Math.max(0, Math.min(shownFrame(seconds, this.header.frameRate), this.frameCount - 1))
  }

  #column(column: number, frame: number): number {
    if (!(frame >= 0 && frame < this.frameCount)) {
      throw new RangeError(`There is no mask frame ${frame}; this file has ${this.frameCount}.`)
    }
    return this.#columns.getFloat32(4 * (column * this.frameCount + frame), true)
  }
}

const COUNTS = ["gridWidth", "gridHeight", "width", "height", "frameCount"]

function readHeader(text: string): MaskHeader {
  const header = parse(text)
  const check = (key: string, isGood: (value: number) => boolean) => {
    const value = isRecord(header) ? header[key] : undefined
    if (typeof value === "number" && isGood(value)) return
    throw refusal(`The mask's metadata has a bad ${key} (${JSON.stringify(value)})`)
  }
  for (const key of COUNTS) check(key, (value) => Number.isInteger(value) && value >= 0)
  check("frameRate", (value) => Number.isFinite(value) && value > 0)
  return header as MaskHeader
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw refusal("This mask file's metadata is not valid JSON")
  }
}

const refusal = (what: string) => invalidInput(`${what}; regenerate it with media_segment.`)

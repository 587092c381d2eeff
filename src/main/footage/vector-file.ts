import { isRecord } from "../../shared/is-record"

// The vectors of one file's frames as they are kept: a line that tells the format, the length of a JSON header, the
// header, and the numbers as they lie in memory.

const MAGIC = "MBFV1\n"
const HEADER_AT = MAGIC.length + 4

export interface VectorHeader {
  /** The model that made them. */
  model: string
  /** Numbers in a vector. */
  dim: number
  /** Seconds; 0 for a still. */
  duration: number
  fps: number
  /** The source time of the first frame, and how far apart they are. */
  first: number
  step: number
  count: number
}

export interface VectorFile extends VectorHeader {
  /** Each has a length of 1, so that the product of two is how alike they are. */
  vectors: Float32Array
}

export function encodeVectors({ vectors, ...file }: VectorFile): Uint8Array {
  const { model, dim, duration, fps, first, step, count } = file
  const json = JSON.stringify({ model, dim, duration, fps, first, step, count })
  // The numbers begin at a multiple of their size.
  const blanks = -(HEADER_AT + Buffer.byteLength(json)) & 3
  const header = Buffer.from(json + " ".repeat(blanks))
  const length = Buffer.alloc(4)
  length.writeUInt32LE(header.length)
  const numbers = new Uint8Array(vectors.buffer, vectors.byteOffset, vectors.byteLength)
  return Buffer.concat([Buffer.from(MAGIC), length, header, numbers])
}

/** Nothing for what is no whole file of vectors. */
export function decodeVectors(bytes: Uint8Array): VectorFile | undefined {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (file.length < HEADER_AT || file.toString("latin1", 0, MAGIC.length) !== MAGIC) return undefined
  const start = HEADER_AT + file.readUInt32LE(MAGIC.length)
  if (start > file.length) return undefined
  const header = parsed(file.toString("utf8", HEADER_AT, start))
  if (!isRecord(header) || !isCount(header.count) || !isCount(header.dim)) return undefined
  if (file.length !== start + 4 * header.count * header.dim) return undefined
  const vectors = new Float32Array(bytes.buffer.slice(bytes.byteOffset + start, bytes.byteOffset + bytes.byteLength))
  return { ...(header as unknown as VectorHeader), vectors }
}

const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) > 0

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

/** The vector of one frame. */
export const vectorOf = ({ vectors, dim }: Pick<VectorFile, "vectors" | "dim">, frame: number) =>
  vectors.subarray(frame * dim, (frame + 1) * dim)

/** How alike two vectors are, from -1 to 1. */
export function dot(a: Float32Array, b: Float32Array): number {
  let sum = 0
  for (let i = 0; i < a.length; i++) sum += a[i]! * b[i]!
  return sum
}

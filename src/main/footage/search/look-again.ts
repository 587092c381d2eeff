import pLimit from "p-limit"
import { canceled } from "../../../shared/failure"
import { framesAt, HOLD_LAST_FRAME } from "../../media/frames/picture-input"
import { readRawFrames } from "../../media/frames/raw-frames"
import { probe } from "../../media/probe"
import { FRAME_BYTES, FRAME_SIZE } from "../../model-process/frames/model-input"
import type { Embedder } from "../embedder"
import { dot, type VectorFile, vectorOf } from "../vector-file"
import type { Moment } from "./moments"

// The index knows the middle square of a frame every few seconds. The best moments are looked at again: at both ends of
// a wide or tall picture, and a little before and after.

const DECODES_AT_ONCE = 4

/** A picture that is longer by this has ends that its middle doesn't show. */
const LONG = 1.15

interface Size {
  width: number
  height: number
}

interface Search {
  files: readonly (VectorFile & { abs: string })[]
  /** The vector of the description. */
  query: Float32Array
  embedder: Pick<Embedder, "images">
  signal?: AbortSignal
}

/** The moments as they score now, the best first. */
export async function lookAgain(moments: readonly Moment[], search: Search): Promise<Moment[]> {
  const looked = await pLimit(DECODES_AT_ONCE).map(moments, (moment) =>
    lookCloser(moment, search).catch(() => {
      if (search.signal?.aborted) throw canceled()
      return moment
    }),
  )
  return looked.sort((a, b) => b.score - a.score || a.time - b.time)
}

async function lookCloser(moment: Moment, { files, query, embedder, signal }: Search): Promise<Moment> {
  const { abs, step, duration } = files[moment.file]!
  const { width, height } = await probe(abs, signal)
  if (!width || !height) return moment
  const scale = FRAME_SIZE / Math.min(width, height)
  const size = {
    width: Math.max(FRAME_SIZE, Math.round(width * scale)),
    height: Math.max(FRAME_SIZE, Math.round(height * scale)),
  }
  const nudge = step / 3
  const beside = step > 0 ? [Math.max(0, moment.time - nudge), Math.min(duration, moment.time + nudge)] : []
  const crops: { time: number; rgb: Uint8Array }[] = []
  for (const time of [moment.time, ...beside]) {
    const frame = await frameAt(abs, time, size, signal)
    const corners = time === moment.time ? cropsOf(size) : cropsOf(size).slice(0, 1)
    if (frame) crops.push(...corners.map((corner) => ({ time, rgb: cropRgb(frame, size.width, corner) })))
  }
  if (crops.length === 0) return moment

  const vectors = await embedder.images(Buffer.concat(crops.map(({ rgb }) => rgb)), crops.length, signal)
  const looks = { vectors, dim: vectors.length / crops.length }
  let best = moment
  for (const [i, { time }] of crops.entries()) {
    const vector = vectorOf(looks, i)
    const score = dot(vector, query)
    if (score > best.score) best = { ...moment, time, score, vector }
  }
  return best
}

/** The whole frame on screen at a time, at this size; nothing where there is none. */
async function frameAt(abs: string, time: number, { width, height }: Size, signal?: AbortSignal) {
  let frame: Uint8Array | undefined
  const vf = `${HOLD_LAST_FRAME},${framesAt(1)},scale=${width}:${height}:flags=bicubic`
  const one = { start: time, vf, frameBytes: width * height * 3, batchFrames: 1, maxFrames: 1, signal }
  await readRawFrames(abs, one, (rgb) => {
    frame = rgb
  })
  return frame
}

interface Corner {
  x: number
  y: number
}

/** Where the squares of a frame begin that show all of it: the middle one, then those at its ends. */
export function cropsOf({ width, height }: Size): Corner[] {
  const last = { x: width - FRAME_SIZE, y: height - FRAME_SIZE }
  const middle = { x: Math.round(last.x / 2), y: Math.round(last.y / 2) }
  const isLong = Math.max(width, height) >= LONG * Math.min(width, height)
  return isLong ? [middle, { x: 0, y: 0 }, last] : [middle]
}

/** Cuts one of those squares out of a frame. */
export function cropRgb(rgb: Uint8Array, width: number, { x, y }: Corner): Uint8Array {
  const crop = new Uint8Array(FRAME_BYTES)
  const row = 3 * FRAME_SIZE
  for (let i = 0; i < FRAME_SIZE; i++) {
    const from = 3 * ((y + i) * width + x)
    crop.set(rgb.subarray(from, from + row), i * row)
  }
  return crop
}

import { clamp } from "../../../shared/numbers"

// The face detector sees a square of 640 pixels, and answers for the cells of three grids over it.

export const YUNET_SIZE = 640

const STRIDES = [8, 16, 32]
const MIN_SCORE = 0.6
/** A box that overlaps a surer one by more is the same face. */
const MOST_OVERLAP = 0.3

/** In pixels of the source. */
export interface Face {
  x: number
  y: number
  width: number
  height: number
  score: number
}

/** How a whole frame of the source gets into that square, in its upper left corner. */
export function letterbox(width: number, height: number): { scale: number; vf: string } {
  const scale = YUNET_SIZE / Math.max(width, height)
  const [w, h] = [width, height].map((side) => Math.max(1, Math.round(side * scale)))
  return { scale, vf: `scale=${w}:${h}:flags=bilinear,pad=${YUNET_SIZE}:${YUNET_SIZE}:0:0:black` }
}

/** The detector's planes: blue, green and red, in the values of the bytes. */
export function yunetInput(rgb: Uint8Array): Float32Array {
  const pixels = YUNET_SIZE * YUNET_SIZE
  const planes = new Float32Array(3 * pixels)
  for (let i = 0; i < pixels; i++) {
    for (let plane = 0; plane < 3; plane++) planes[plane * pixels + i] = rgb[3 * i + 2 - plane]!
  }
  return planes
}

/** The faces in the detector's outputs, by their names. `scale` is how many of its pixels one of the source has. */
export function decodeYunet(outputs: Record<string, Float32Array>, scale: number, threshold = MIN_SCORE): Face[] {
  const faces = STRIDES.flatMap((stride) => {
    const [classes, objects, boxes] = ["cls", "obj", "bbox"].map((name) => outputs[`${name}_${stride}`]!)
    const columns = YUNET_SIZE / stride
    const found: Face[] = []
    for (let cell = 0; cell < columns * columns; cell++) {
      const score = Math.sqrt(clamp(classes![cell]!, 0, 1) * clamp(objects![cell]!, 0, 1))
      if (score < threshold) continue
      const [dx = 0, dy = 0, dw = 0, dh = 0] = boxes!.subarray(4 * cell, 4 * cell + 4)
      const size = stride / scale
      const [width, height] = [Math.exp(dw) * size, Math.exp(dh) * size]
      const x = ((cell % columns) + dx) * size - width / 2
      const y = (Math.floor(cell / columns) + dy) * size - height / 2
      found.push({ x, y, width, height, score })
    }
    return found
  })
  return nms(faces, MOST_OVERLAP)
}

/** Keeps the surest of boxes that overlap. */
function nms(faces: readonly Face[], mostOverlap: number): Face[] {
  const kept: Face[] = []
  for (const face of faces.toSorted((a, b) => b.score - a.score)) {
    if (kept.every((other) => overlap(face, other) <= mostOverlap)) kept.push(face)
  }
  return kept
}

/** The share that two boxes have in common of all that they cover. */
function overlap(a: Face, b: Face): number {
  const width = Math.max(0, Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x))
  const height = Math.max(0, Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y))
  const common = width * height
  return common / (a.width * a.height + b.width * b.height - common)
}

import { clamp, round } from "../../../shared/numbers"
import type { Face } from "../../model-process/frames/yunet"
import { centre, follow, type Sample } from "./follow"
import { deadZone, simplify, smooth } from "./steady"

// A picture of another shape that keeps a face in it: which part of the source it shows, and when.

export const SMOOTH_S = 1

/** The share of the crop that a face may move in without the crop. */
const STILL_ZONE = 0.18

/** A face is in the middle, and has so much of the crop above its own middle. */
const HEAD_ROOM = 1 / 3

export interface Size {
  width: number
  height: number
}

interface Position {
  x: number
  y: number
}

type Moving = Position & { time: number }

/** All in pixels of the source. */
export interface CropPlan {
  crop: Size
  /** The upper left corner of the crop as it moves. */
  path: Moving[]
  /** One that does not move, and the share of the seen faces that are whole in it. */
  still: Position & { inside: number }
  /** The share of the frames with a face. */
  seen: number
  /** The share of the seen faces that are whole in the moving crop. */
  inside: number
}

/** Nothing where no frame shows a face. */
export function planCrop(
  samples: readonly Sample[],
  source: Size,
  aspect: number,
  smoothS = SMOOTH_S,
): CropPlan | undefined {
  const isNarrower = aspect < source.width / source.height
  const crop = isNarrower
    ? { width: Math.round(source.height * aspect), height: source.height }
    : { width: source.width, height: Math.round(source.width / aspect) }
  const followed = follow(samples)
  const faces = followed.filter((face) => face !== undefined)
  if (faces.length === 0) return undefined

  const cornerAt = (x: number, y: number): Position => ({
    x: Math.round(clamp(x - crop.width / 2, 0, source.width - crop.width)),
    y: Math.round(clamp(y - crop.height * HEAD_ROOM, 0, source.height - crop.height)),
  })
  const spacing = samples.length > 1 ? (samples.at(-1)!.time - samples[0]!.time) / (samples.length - 1) : 1
  const window = Math.max(1, Math.round(smoothS / (spacing || 1)))
  const calm = (axis: 0 | 1, size: number) => {
    const centres = followed.map((face) => face && centre(face)[axis])
    return deadZone(smooth(centres, window)!, STILL_ZONE * size)
  }
  const [xs, ys] = [calm(0, crop.width), calm(1, crop.height)]
  const path = samples.map(({ time }, i) => ({ time, ...cornerAt(xs[i]!, ys[i]!) }))

  const shareInside = (cornerOf: (frame: number) => Position) =>
    round(followed.filter((face, i) => face && isInside(face, cornerOf(i), crop)).length / faces.length, 2)
  const still = cornerAt(median(faces.map((face) => centre(face)[0])), median(faces.map((face) => centre(face)[1])))
  return {
    crop,
    path: withFewPoints(path, Math.max(4, 0.02 * (isNarrower ? crop.width : crop.height))),
    still: { ...still, inside: shareInside(() => still) },
    seen: round(faces.length / samples.length, 2),
    inside: shareInside((frame) => path[frame]!),
  }
}

function withFewPoints(path: readonly Moving[], tolerance: number): Moving[] {
  const timesOf = (axis: "x" | "y") =>
    simplify(
      path.map((point) => ({ time: point.time, value: point[axis] })),
      tolerance,
    ).map(({ time }) => time)
  const kept = new Set([...timesOf("x"), ...timesOf("y")])
  return path.filter(({ time }) => kept.has(time))
}

const isInside = (face: Face, { x, y }: Position, { width, height }: Size) =>
  face.x >= x && face.x + face.width <= x + width && face.y >= y && face.y + face.height <= y + height

const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** How the whole video lies in a scene so that the crop fills it. */
export interface Placement extends Size {
  still: Position
  keyframes: Moving[]
}

export function placement({ crop, still, path }: CropPlan, source: Size, scene: Size): Placement {
  const scale = Math.max(scene.width / crop.width, scene.height / crop.height)
  const moved = ({ x, y }: Position) => ({ x: 0 - Math.round(x * scale), y: 0 - Math.round(y * scale) })
  return {
    width: Math.round(source.width * scale),
    height: Math.round(source.height * scale),
    still: moved(still),
    keyframes: path.map((point) => ({ time: round(point.time), ...moved(point) })),
  }
}

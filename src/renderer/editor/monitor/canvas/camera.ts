// Where the monitor looks at the stage from: a point of the stage shows at `scale` times its place, moved by `x` and `y`.

import type { Rect, Size } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import { clamp, round } from "../../../../shared/numbers"

export interface Camera extends Point {
  /** Pixels of the monitor for one of the stage. */
  scale: number
}

/** As long as nothing is known of the room and the scene. */
export const DEFAULT_CAMERA: Camera = { scale: 0.3, x: 85, y: 150 }

const SMALLEST = 0.02
/** Fitting something small doesn't blow it up as far as a hand may. */
const LARGEST_FIT = 8
const LARGEST = 16

/** Shows a rectangle of the stage as large as there is room, in the middle. `padding` is what stays free on both sides. */
export function framing(rect: Rect, room: Size, padding: number): Camera {
  const fit = Math.min((room.width - padding) / rect.width, (room.height - padding) / rect.height)
  const scale = clamp(fit, SMALLEST, LARGEST_FIT)
  return {
    scale,
    x: (room.width - rect.width * scale) / 2 - rect.x * scale,
    y: (room.height - rect.height * scale) / 2 - rect.y * scale,
  }
}

/** What shows at `at` stays there. */
export function zoomed(camera: Camera, factor: number, at: Point): Camera {
  const scale = clamp(camera.scale * factor, SMALLEST, LARGEST)
  const kept = (offset: number, fixed: number) => fixed - ((fixed - offset) * scale) / camera.scale
  return { scale, x: kept(camera.x, at.x), y: kept(camera.y, at.y) }
}

const LEAST_IN_SIGHT = 40

/** Moved by so much, as long as an edge of the frame stays in sight: a film that was pushed out of it seems to be gone. */
export function panned({ scale, ...from }: Camera, way: Point, frame: Rect, room: Size): Camera {
  const moved = (offset: number, start: number, length: number, size: number) =>
    clamp(offset, LEAST_IN_SIGHT - (start + length) * scale, size - LEAST_IN_SIGHT - start * scale)
  return {
    scale,
    x: moved(from.x + way.x, frame.x, frame.width, room.width),
    y: moved(from.y + way.y, frame.y, frame.height, room.height),
  }
}

/** How a scene was last looked at: as a whole, or at a scale with a point of the stage in the middle. */
export type ProgramView = "fit" | readonly [scale: number, x: number, y: number]

export function readView(stored: unknown): ProgramView {
  const isView = Array.isArray(stored) && stored.length === 3 && stored.every(Number.isFinite) && stored[0] > 0
  return isView ? (stored as [number, number, number]) : "fit"
}

export function viewOf({ scale, x, y }: Camera, room: Size): ProgramView {
  return [round(scale), round((room.width / 2 - x) / scale), round((room.height / 2 - y) / scale)]
}

export function cameraOf([scale, x, y]: Exclude<ProgramView, "fit">, room: Size): Camera {
  return { scale, x: room.width / 2 - x * scale, y: room.height / 2 - y * scale }
}

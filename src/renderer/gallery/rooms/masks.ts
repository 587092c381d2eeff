// Masks from their grid to the outline that confines an effect.

import { node } from "../../../runtime/scene/test-tree"
import { INSIDE, OUTSIDE, quantize } from "../../../shared/mask/field"
import { maskOutline } from "../../../shared/mask/outline"
import type { Entry } from "../entry"

/**
 * The grid has the shape of the scene: one cell is 10 by 10 of its 480 by 270 pixels.
 */
const [WIDTH, HEIGHT] = [48, 27]

/** A ring that runs off the frame, and a dot. */
const field = Int8Array.from({ length: WIDTH * HEIGHT }, (_, i) => {
  // Cells lie row by row: 50 is column 2 of row 1.
  const [x, y] = [i % WIDTH, Math.floor(i / WIDTH)]
  // Positive between 7 and 15 cells from the centre at 18, 18, and highest at 11. As 18 + 15 is
  // more than the 27 rows, the ring is cut off at the bottom.
  const ring = 4 - Math.abs(Math.hypot(x - 18, y - 18) - 11)
  // The larger of two such values is positive wherever either shape is, which joins the ring and
  // the dot of radius 3 in one field.
  return quantize(2 * Math.max(ring, 3 - Math.hypot(x - 39, y - 7)))
})

/**
 * Without a value for smoothing, the choice is left to maskOutline.
 */
function outlineOf(cells: Int8Array, smoothing?: number): Path2D {
  const path = new Path2D()
  maskOutline(cells, WIDTH, HEIGHT, path, smoothing)
  return path
}

function masked(name: string, cells: Int8Array, smoothing?: number): Entry {
  // Replaces the circle of the gallery's media. The path is in cells, so the size of the grid goes
  // with it as the measure for scaling it up to the image.
  return {
    name,
    media: { mask: () => ({ path: outlineOf(cells, smoothing), width: WIDTH, height: HEIGHT }) },
    nodes: () => [
      node(
        "image",
        { src: "photo.jpg", width: 480, height: 270 },
        node("effect", { type: "invert", value: 1 }, node("mask", { src: "ring.mask" })),
      ),
    ],
  }
}

/**
 * The last entry reduces the field to two values, so the outline can no longer tell from a cell
 * how near the edge is.
 */
export const masks: Entry[] = [
  { ...masked("outline", field), isReference: true },
  masked("without smoothing", field, 0),
  masked("all smoothing", field, 1),
  masked(
    "only certain cells",
    field.map((cell) => (cell > 0 ? INSIDE : OUTSIDE)),
  ),
]

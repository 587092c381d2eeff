// What is dragged in the picture catches on the frame and on the elements around it.

import type { Rect } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { boundsOf, type Drawn, isWithin } from "../canvas/drawn"
import { chainOf } from "../canvas/picking"

const SNAP_PX = 6
/** A line shows for what lies on it. */
const ON_LINE_PX = 0.5

/** Places across the monitor and down it. */
export interface SnapLines {
  x: readonly number[]
  y: readonly number[]
}

/** The edges and middles of the frame, and of all that stands in it as a whole, except what is being changed. */
export function snapLines(drawn: Drawn, changed: readonly SceneNode[]): SnapLines {
  const around = new Set<SceneNode>()
  for (const { node } of drawn.boxes) {
    const [top] = chainOf(node)
    if (top && !changed.includes(top) && !changed.some((each) => isWithin(node, each))) around.add(top)
  }
  const rects = [...around].flatMap((node) => drawn.bounds(node) ?? [])
  if (drawn.scene) rects.unshift(boundsOf(drawn.scene))
  return { x: rects.flatMap(acrossOf), y: rects.flatMap(downOf) }
}

const acrossOf = ({ x, width }: Rect) => [x, x + width / 2, x + width]
const downOf = ({ y, height }: Rect) => [y, y + height / 2, y + height]

/** How far to go so that one of the places comes to lie on a line; 0 when none is near. */
function snap1(places: readonly number[], lines: readonly number[]): number {
  let nearest = Infinity
  for (const place of places) {
    for (const line of lines) if (Math.abs(line - place) < Math.abs(nearest)) nearest = line - place
  }
  return Math.abs(nearest) <= SNAP_PX ? nearest : 0
}

export function snapRect(rect: Rect, lines: SnapLines): Point {
  return { x: snap1(acrossOf(rect), lines.x), y: snap1(downOf(rect), lines.y) }
}

export const snapPoint = ({ x, y }: Point, lines: SnapLines): Point => ({
  x: x + snap1([x], lines.x),
  y: y + snap1([y], lines.y),
})

/** The lines that a rectangle lies on. */
export function linesAt(rect: Rect, lines: SnapLines): SnapLines {
  const touched = (places: readonly number[], all: readonly number[]) =>
    places.filter((place) => all.some((line) => Math.abs(line - place) <= ON_LINE_PX))
  return { x: touched(acrossOf(rect), lines.x), y: touched(downOf(rect), lines.y) }
}

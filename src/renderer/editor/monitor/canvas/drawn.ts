// What the last draw left where. All places are in pixels of the monitor.

import type { Matrix, Rect } from "../../../../runtime/draw/box"
import { inverse, mapPoint, type Point } from "../../../../runtime/draw/matrix"
import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { TextLayout } from "../../../../runtime/text/layout"

export interface DrawnBox {
  node: SceneNode
  /** From the element's own box, as large as it says and not as it is scaled, to the monitor. */
  matrix: Matrix
  width: number
  height: number
  /** What it says. */
  words?: TextLayout
}

export class Drawn {
  /** In the order of painting, so that the last one lies on top. */
  readonly boxes: DrawnBox[] = []

  constructor(readonly scene?: DrawnBox) {}

  boxOf(node: SceneNode): DrawnBox | undefined {
    return node === this.scene?.node ? this.scene : this.boxes.findLast((box) => isShowing(box.node, node))
  }

  /** The rectangle around an element, or around all that a group holds; nothing where nothing of it was drawn. */
  bounds(node: SceneNode): Rect | undefined {
    const own = this.boxOf(node)
    if (own) return boundsOf(own)
    return union(this.boxes.filter((box) => isWithin(box.node, node)).map(boundsOf))
  }

  /** The topmost element at a point. */
  at(point: Point): SceneNode | undefined {
    return this.boxes.findLast((box) => contains(box, point))?.node
  }
}

export function contains({ matrix, width, height }: DrawnBox, point: Point): boolean {
  const back = inverse(matrix)
  if (!back) return false
  const { x, y } = mapPoint(back, point)
  return x >= 0 && x <= width && y >= 0 && y <= height
}

export function cornersOf({ matrix, width, height }: DrawnBox): [Point, Point, Point, Point] {
  const corner = (x: number, y: number) => mapPoint(matrix, { x, y })
  return [corner(0, 0), corner(width, 0), corner(width, height), corner(0, height)]
}

/** In pixels of the monitor. */
export const shortestSide = ({ matrix: [a, b, c, d], width, height }: DrawnBox) =>
  Math.min(Math.hypot(a, b) * width, Math.hypot(c, d) * height)

export function boundsOf({ matrix: [a, b, c, d, e, f], width, height }: DrawnBox): Rect {
  const [across, along] = [Math.abs(a * width) + Math.abs(c * height), Math.abs(b * width) + Math.abs(d * height)]
  const left = e + Math.min(0, a * width) + Math.min(0, c * height)
  const top = f + Math.min(0, b * width) + Math.min(0, d * height)
  return { x: left, y: top, width: across, height: along }
}

export function union(rects: readonly Rect[]): Rect | undefined {
  if (rects.length === 0) return undefined
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y, width, height } of rects) {
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x + width)
    bottom = Math.max(bottom, y + height)
  }
  return { x: left, y: top, width: right - left, height: bottom - top }
}

export function isWithin(node: SceneNode, holder: SceneNode): boolean {
  for (let at: SceneNode | undefined = node; at; at = at.parent) if (isShowing(at, holder)) return true
  return false
}

/** A cut clip is seen by the part that plays. */
const isShowing = (drawn: SceneNode, node: SceneNode) =>
  drawn === node || (drawn instanceof CutPart && drawn.cut === node)

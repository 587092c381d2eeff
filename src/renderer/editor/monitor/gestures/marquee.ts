import type { Rect } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { boundsOf, type Drawn } from "../canvas/drawn"
import { chainOf } from "../canvas/picking"
import type { ProgramMonitor } from "../canvas/program-monitor"
import type { Drag } from "./drag"

/** Selects what a rectangle touches, whole groups where it touches a part of them. */
export function startMarquee(monitor: ProgramMonitor, press: Point, isExtending: boolean): Drag {
  const { project } = monitor
  const before = project.selection.sources()
  const kept = isExtending ? before : []
  if (!isExtending) project.selection.select(null)
  return {
    move(to) {
      const band = rectBetween(press, to)
      monitor.setBand(band)
      project.selection.set([...kept, ...touched(monitor.drawn(), band).map(({ source }) => source)])
    },
    drop() {},
    cancel: () => project.selection.set(before),
  }
}

export const rectBetween = (a: Point, b: Point): Rect => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
})

/** The elements that stand in the scene by themselves and have something in the rectangle, in the order of painting. */
function touched(drawn: Drawn, band: Rect): SceneNode[] {
  const tops = new Set<SceneNode>()
  for (const box of drawn.boxes) {
    const [top] = overlaps(boundsOf(box), band) ? chainOf(box.node) : []
    if (top) tops.add(top)
  }
  return [...tops]
}

function overlaps(a: Rect, b: Rect): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height
}

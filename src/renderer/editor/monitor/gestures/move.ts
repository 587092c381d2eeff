import type { Rect } from "../../../../runtime/draw/box"
import { inverse, mapWay, type Point, STILL } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { counted } from "../../elements/counted"
import { union } from "../canvas/drawn"
import type { ProgramMonitor } from "../canvas/program-monitor"
import { changeEdits, shownPlace, written } from "./changes"
import type { Drag, Pointer } from "./drag"
import { Grounds } from "./ground"
import { linesAt, type SnapLines, snapLines, snapRect } from "./snapping"

/** Moves elements with the pointer. `click` is what the press means when the pointer stays. */
export function startMove(
  monitor: ProgramMonitor,
  press: Point,
  nodes: readonly SceneNode[],
  click?: () => void,
): Drag {
  const { project } = monitor
  const drawn = monitor.drawn()
  const lines = snapLines(drawn, nodes)
  const around = union(nodes.flatMap((node) => drawn.bounds(node) ?? []))
  const starts = new Map(nodes.map((node) => [node, shownPlace(project, node)]))
  const grounds = new Grounds(nodes, monitor.groundOf)
  const gesture = project.begin()

  /** Where an element goes when it is taken so far over the monitor. */
  function placeOf(node: SceneNode, way: Point): Point {
    const start = starts.get(node)!
    const by = mapWay(inverse(grounds.startOf(node) ?? STILL) ?? STILL, way)
    return { x: start.x + by.x, y: start.y + by.y }
  }

  return {
    move(to) {
      const way = wayTo(press, to, around, lines)
      monitor.setGuides(to.mod || !around ? undefined : linesAt(shifted(around, way), lines))
      grounds.settle((driftOf, isLast) => {
        gesture.change(
          nodes.flatMap((node) => {
            const [start, drift] = [starts.get(node)!, driftOf(node)]
            const place = placeOf(node, { x: way.x - drift.x, y: way.y - drift.y })
            return changeEdits(project, node, start, { ...(isLast ? written(start, place) : place) })
          }),
        )
      })
    },
    drop(hasMoved) {
      if (hasMoved) {
        void gesture.commit(nodes.length === 1 ? "Move element" : `Move ${counted(nodes.length, "element")}`)
        return
      }
      gesture.cancel()
      click?.()
    },
    cancel: gesture.cancel,
  }
}

/** How far the elements go: with the pointer, onto a line near by, and with Shift along one side only. */
function wayTo(press: Point, to: Pointer, around: Rect | undefined, lines: SnapLines): Point {
  const way = { x: to.x - press.x, y: to.y - press.y }
  const snap = to.mod || !around ? { x: 0, y: 0 } : snapRect(shifted(around, way), lines)
  const isAcross = Math.abs(way.x) > Math.abs(way.y)
  return {
    x: to.shift && !isAcross ? 0 : way.x + snap.x,
    y: to.shift && isAcross ? 0 : way.y + snap.y,
  }
}

const shifted = (rect: Rect, { x, y }: Point): Rect => ({ ...rect, x: rect.x + x, y: rect.y + y })

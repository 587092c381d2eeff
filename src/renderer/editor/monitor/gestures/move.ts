import type { Rect } from "../../../../runtime/draw/box"
import { inverse, mapWay, type Point, STILL } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { counted } from "../../../../shared/numbers"
import { shownPlace } from "../../actions/selection/shown-place"
import { union } from "../canvas/drawn"
import type { ProgramMonitor } from "../canvas/program-monitor"
import { changeEdits, written } from "./changes"
import type { Drag, Pointer } from "./drag"
import { Holders } from "./holders"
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
  const holders = new Holders(monitor, nodes)
  /** From the monitor to the space that an element's place counts in. */
  const inward = new Map(nodes.map((node) => [node, inverse(monitor.groundOf(node) ?? STILL) ?? STILL]))
  const gesture = project.edits.begin()

  return {
    move(to) {
      const way = wayTo(press, to, around, lines)
      monitor.setGuides(to.mod || !around ? undefined : linesAt(shifted(around, way), lines))
      const edits = nodes.flatMap((node) => {
        const [start, by] = [starts.get(node)!, mapWay(inward.get(node)!, way)]
        return changeEdits(project.edits, node, start, { ...written(start, { x: start.x + by.x, y: start.y + by.y }) })
      })
      holders.show(gesture, edits)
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

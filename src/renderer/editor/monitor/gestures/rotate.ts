import { inverse, mapPoint, mapWay, type Point, STILL } from "../../../../runtime/draw/matrix"
import { numberOr } from "../../../../runtime/prop-numbers"
import { round } from "../../../../shared/numbers"
import type { DrawnBox } from "../canvas/drawn"
import type { ProgramMonitor } from "../canvas/program-monitor"
import { changeEdits } from "./changes"
import type { Drag } from "./drag"
import { Holders } from "./holders"

const STEP = 15

/** Turns an element about the middle of its box, by the angle that the pointer goes around it. */
export function startRotate(monitor: ProgramMonitor, { node, matrix, width, height }: DrawnBox, press: Point): Drag {
  const { project } = monitor
  const pivot = mapPoint(matrix, { x: width / 2, y: height / 2 })
  // In a group that is mirrored or squeezed, angles on the monitor are others than those that are written.
  const toParent = inverse(monitor.groundOf(node) ?? STILL) ?? STILL
  const angleAt = ({ x, y }: Point) => {
    const way = mapWay(toParent, { x: x - pivot.x, y: y - pivot.y })
    return (Math.atan2(way.y, way.x) * 180) / Math.PI
  }
  const start = numberOr(project.edits.liveProps(node).rotation, 0)
  const from = angleAt(press)
  const holders = new Holders(monitor, [node])
  const gesture = project.edits.begin()
  return {
    move(to) {
      const rotation = turned(start + angleAt(to) - from, to.shift)
      holders.show(gesture, changeEdits(project.edits, node, { rotation: start }, { rotation }))
    },
    drop: (hasMoved) => (hasMoved ? void gesture.commit("Rotate") : gesture.cancel()),
    cancel: gesture.cancel,
  }
}

/** Degrees from -180 up to 180, as they are written. */
export function turned(degrees: number, isStepped: boolean): number {
  const near = isStepped ? Math.round(degrees / STEP) * STEP : degrees
  const wrapped = round(((((near + 180) % 360) + 360) % 360) - 180, 1)
  return wrapped === 180 ? -180 : wrapped + 0
}

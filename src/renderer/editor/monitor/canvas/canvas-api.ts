/*
 * Builds the interface through which the rest of the editor zooms, measures and edits on the
 * picture. Its functions translate between three measures: the stage, pixels of the monitor, which
 * `drawn` and the camera use, and pixels of the canvas, which are `density` times as many.
 */
import type { Rect } from "../../../../runtime/draw/box"
import { inverse, mapWay } from "../../../../runtime/draw/matrix"
import type { CanvasApi } from "../../project/view/canvas-api"
import { Holders } from "../gestures/holders"
import type { Typing } from "../typing/typing"
import { union } from "./drawn"
import type { ProgramMonitor } from "./program-monitor"

const SELECTION_PAD = 160

/** What the rest of the editor may ask of the picture. */
export function createCanvasApi(
  monitor: ProgramMonitor,
  typing: Typing,
  picture: HTMLCanvasElement,
  density: () => number,
): CanvasApi {
  const { project, view, drawn, groundOf } = monitor

  /** From pixels of the monitor to the stage. */
  function onStage(rect: Rect): Rect {
    // Undoes the camera: at scale 0.5 and x 100, monitor place 300 is stage place 400.
    const { scale, x, y } = view.camera()
    return {
      x: (rect.x - x) / scale,
      y: (rect.y - y) / scale,
      width: rect.width / scale,
      height: rect.height / scale,
    }
  }

  return {
    zoomBy: (factor) => view.zoomAt(factor),
    // `zoomAt` takes a factor, so going from 0.5 to 2 asks for 4.
    zoomTo: (scale) => view.zoomAt(scale / view.camera().scale),
    fit: view.fit,
    fitSelection() {
      const around = union(project.selection.nodes().flatMap((node) => drawn().bounds(node) ?? []))
      // With nothing selected that was drawn, the whole scene is fitted; a rectangle without width
      // or height leaves the view alone.
      if (!around) view.fit()
      else if (around.width > 0 && around.height > 0) view.show(onStage(around), SELECTION_PAD)
    },
    editText: typing.start,
    bounds(source) {
      const node = project.picture.node(source)
      const rect = node && drawn().bounds(node)
      if (!rect) return undefined
      const k = density()
      return { x: rect.x * k, y: rect.y * k, w: rect.width * k, h: rect.height * k, scale: view.camera().scale * k }
    },
    frame: () => picture,
    wayIn(node, way) {
      const ground = groundOf(node)
      const inward = ground && inverse(ground)
      const { scale } = view.camera()
      // The way is scaled to monitor pixels first, since the ground's matrix leads there. Without
      // a ground that can be inverted it comes back unchanged.
      return inward ? mapWay(inward, { x: way.x * scale, y: way.y * scale }) : way
    },
    steadied(gesture, nodes) {
      // Made once, so that all edits of the gesture go through the same holders.
      const holders = new Holders(monitor, nodes)
      return (edits) => holders.show(gesture, edits)
    },
  }
}

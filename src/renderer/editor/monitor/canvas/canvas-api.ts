import { untrack } from "solid-js"
import type { Rect } from "../../../../runtime/draw/box"
import type { CanvasApi } from "../../project/view/canvas-api"
import type { Typing } from "../typing/typing"
import { union } from "./drawn"
import type { ProgramMonitor } from "./program-monitor"

const SELECTION_PAD = 160

/** What the rest of the editor may ask of the picture. */
export function createCanvasApi(
  { project, view, drawn, groundOf }: ProgramMonitor,
  typing: Typing,
  picture: HTMLCanvasElement,
  density: () => number,
): CanvasApi {
  /** From pixels of the monitor to the stage. */
  function onStage(rect: Rect): Rect {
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
    zoomTo: (scale) => view.zoomAt(scale / view.camera().scale),
    fit: view.fit,
    fitSelection() {
      const around = union(project.selectedNodes().flatMap((node) => drawn().bounds(node) ?? []))
      if (!around) view.fit()
      else if (around.width > 0 && around.height > 0) view.show(onStage(around), SELECTION_PAD)
    },
    editText: (source) => void typing.start(source),
    bounds(source) {
      const node = project.node(source)
      const rect = node && drawn().bounds(node)
      const ground = node && untrack(() => groundOf(node))
      if (!rect || !ground) return undefined
      const k = density()
      const scale = Math.hypot(ground[0], ground[1]) * k
      return { x: rect.x * k, y: rect.y * k, w: rect.width * k, h: rect.height * k, scale }
    },
    frame: () => picture,
  }
}

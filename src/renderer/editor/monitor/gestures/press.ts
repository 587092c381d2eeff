// What a press on the picture begins, by the tool in hand and by what lies under the pointer.

import { inverse, mapPoint } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { insertText } from "../../actions/text/new-text"
import { canvasTool, type Tool } from "../../lanes/tools"
import { notify } from "../../ui/toast"
import { contains } from "../canvas/drawn"
import { chainOf, levelOf } from "../canvas/picking"
import type { ProgramMonitor } from "../canvas/program-monitor"
import type { Drag, Pointer } from "./drag"
import { startRect, startScene } from "./draw-shape"
import { cursorOf, pickHandle } from "./handles"
import { startMarquee } from "./marquee"
import { startMove } from "./move"
import { startResize } from "./resize"
import { startRotate } from "./rotate"

/** The hand, for as long as Space is held. Tools that only make sense on the timeline select here. */
export const toolInHand = ({ project }: ProgramMonitor) =>
  project.tools.spaceHand() ? "hand" : canvasTool(project.tools.tool() as Tool)

const MIDDLE = 1

export function pressed(monitor: ProgramMonitor, at: Pointer, button: number): Drag | undefined {
  const tool = toolInHand(monitor)
  if (button === MIDDLE || (button === 0 && tool === "hand")) return startPan(monitor, at)
  if (button !== 0) return undefined
  if (tool === "type") placeText(monitor, at)
  if (tool === "rect") return startRect(monitor, at)
  if (tool === "scene") return startScene(monitor, at)
  return tool === "move" ? startSelecting(monitor, at) : undefined
}

function startPan({ view }: ProgramMonitor, press: Pointer): Drag {
  let last = press
  return {
    cursor: "grabbing",
    isImmediate: true,
    move(to) {
      view.panBy(to.x - last.x, to.y - last.y)
      last = to
    },
    drop() {},
    cancel() {},
  }
}

function placeText(monitor: ProgramMonitor, press: Pointer): void {
  const frame = monitor.drawn().scene
  const toScene = frame && contains(frame, press) && inverse(frame.matrix)
  if (!toScene) {
    notify("Click inside a scene to place text", "error")
    return
  }
  monitor.project.tools.setTool("move")
  void insertText(monitor.project, { at: mapPoint(toScene, press) })
}

function startSelecting(monitor: ProgramMonitor, press: Pointer): Drag | undefined {
  const { project } = monitor
  const held = monitor.handled()
  const handle = held && pickHandle(held, press)
  if (held && handle) {
    return handle === "turn" ? startRotate(monitor, held, press) : startResize(monitor, held, handle)
  }
  const target = targetAt(monitor, press)
  if (!target) return startMarquee(monitor, press, press.shift)

  const { source } = target
  const wasSelected = project.selection.isSelected(source)
  if (press.shift) project.selection.select(source, { toggle: true })
  else if (!wasSelected) project.selection.select(source)
  const nodes = project.selection.roots().filter(({ source, tag }) => source && tag !== "audio" && tag !== "scene")
  if (nodes.length === 0 || !project.selection.isSelected(source)) return undefined
  // A click on one of several picks it out of them; a drag moves them all.
  const isNarrowing = wasSelected && !press.shift && project.selection.sources().length > 1
  return startMove(monitor, press, nodes, isNarrowing ? () => project.selection.select(source) : undefined)
}

/** What a press selects there. */
function targetAt(monitor: ProgramMonitor, at: Pointer): SceneNode | undefined {
  const resting = monitor.resting()
  if (resting && contains(resting, at)) return resting.node
  const leaf = monitor.drawn().at(at)
  return leaf && levelOf(chainOf(leaf), monitor.project.selection.nodes())
}

const TOOL_CURSORS = { move: "default", hand: "grab", type: "text", rect: "crosshair", scene: "crosshair" }

/** Shows what a press would do. */
export function hover(monitor: ProgramMonitor, at: Pointer | undefined): string {
  const tool = toolInHand(monitor)
  const held = at && tool === "move" ? monitor.handled() : undefined
  const handle = held && pickHandle(held, at!)
  const target = at && tool === "move" && !handle ? targetAt(monitor, at) : undefined
  monitor.setHovered(target)
  if (held && handle) return cursorOf(held, handle)
  return target && monitor.project.selection.isSelected(target.source) ? "move" : TOOL_CURSORS[tool]
}

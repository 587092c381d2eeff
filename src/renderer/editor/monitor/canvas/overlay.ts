// What lies over the picture: the frame's edge, what is selected, its handles, and the lines of a drag.

import type { Rect } from "../../../../runtime/draw/box"
import { handleAt, handlesFor } from "../gestures/handles"
import { monitorView } from "../view/monitor-view"
import { drawSafeMargins } from "../view/safe-margins"
import { boundsOf, cornersOf, type DrawnBox, union } from "./drawn"
import type { ProgramMonitor } from "./program-monitor"

const HANDLE_PX = 7
const GUIDE = "#f43535"

/** The window's own colours, for a canvas. */
export interface OverlayColors {
  accent: string
  line: string
}

export function overlayColors(element: Element): OverlayColors {
  const style = getComputedStyle(element)
  return { accent: style.getPropertyValue("--accent"), line: style.getPropertyValue("--line-strong") }
}

/** Places are in pixels of the monitor, whatever the resolution of the picture. `typed` is the text being written. */
export function drawOverlay(
  ctx: CanvasRenderingContext2D,
  monitor: ProgramMonitor,
  colors: OverlayColors,
  typed: string | undefined,
): void {
  const { project } = monitor
  const drawn = monitor.drawn()
  if (!drawn.scene) return
  const frame = boundsOf(drawn.scene)
  outline(ctx, frame, colors.line, 0.5)
  if (monitorView("program").safeMargins) drawSafeMargins(ctx, frame.x, frame.y, frame.width, frame.height, 1)

  const hovered = monitor.hovered()
  if (hovered && !project.isSelected(hovered.source)) {
    const box = drawn.boxOf(hovered)
    ctx.globalAlpha = 0.6
    if (box) trace(ctx, box, colors.accent, 1)
    else outlineHeld(ctx, drawn.bounds(hovered), colors.accent, 1)
    ctx.globalAlpha = 1
  }

  const nodes = project.selectedNodes().filter(({ source }) => source !== typed)
  for (const node of nodes) {
    const box = drawn.boxOf(node)
    if (box) trace(ctx, box, colors.accent, 1.5)
    else outlineHeld(ctx, drawn.bounds(node), colors.accent, 1.5)
  }
  const around = nodes.length > 1 && union(nodes.flatMap((node) => drawn.bounds(node) ?? []))
  if (around) outline(ctx, around, colors.line, 0.5)
  const held = typed ? undefined : monitor.handled()
  if (held) drawHandles(ctx, held, colors.accent)

  drawGuides(ctx, monitor)
  const band = monitor.band()
  if (band) {
    ctx.fillStyle = ctx.strokeStyle = colors.accent
    ctx.globalAlpha = 0.12
    ctx.fillRect(band.x, band.y, band.width, band.height)
    ctx.globalAlpha = 0.8
    ctx.lineWidth = 1
    ctx.strokeRect(band.x, band.y, band.width, band.height)
    ctx.globalAlpha = 1
  }
}

/** Along the box itself, however it is turned. */
function trace(ctx: CanvasRenderingContext2D, box: DrawnBox, color: string, width: number): void {
  ctx.beginPath()
  for (const { x, y } of cornersOf(box)) ctx.lineTo(x, y)
  ctx.closePath()
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.stroke()
}

/** Around what an element holds that has no box of its own. */
function outlineHeld(ctx: CanvasRenderingContext2D, rect: Rect | undefined, color: string, width: number): void {
  if (!rect) return
  ctx.setLineDash([4, 3])
  outline(ctx, rect, color, 0, width)
  ctx.setLineDash([])
}

function outline(ctx: CanvasRenderingContext2D, rect: Rect, color: string, outside: number, width = 1): void {
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.strokeRect(rect.x - outside, rect.y - outside, rect.width + 2 * outside, rect.height + 2 * outside)
}

function drawHandles(ctx: CanvasRenderingContext2D, box: DrawnBox, color: string): void {
  ctx.fillStyle = "#ffffff"
  ctx.strokeStyle = color
  ctx.lineWidth = 1.5
  for (const handle of handlesFor(box)) {
    const { x, y } = handleAt(box, handle)
    const corner = [x - HANDLE_PX / 2, y - HANDLE_PX / 2, HANDLE_PX, HANDLE_PX] as const
    ctx.fillRect(...corner)
    ctx.strokeRect(...corner)
  }
}

function drawGuides(ctx: CanvasRenderingContext2D, monitor: ProgramMonitor): void {
  const lines = monitor.guides()
  if (!lines) return
  const { width, height } = ctx.canvas
  ctx.beginPath()
  for (const x of lines.x) {
    ctx.moveTo(Math.round(x) + 0.5, 0)
    ctx.lineTo(Math.round(x) + 0.5, height)
  }
  for (const y of lines.y) {
    ctx.moveTo(0, Math.round(y) + 0.5)
    ctx.lineTo(width, Math.round(y) + 0.5)
  }
  ctx.strokeStyle = GUIDE
  ctx.lineWidth = 1
  ctx.stroke()
}

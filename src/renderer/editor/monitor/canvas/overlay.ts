// What lies over the picture: the frame's edge, what is selected, its handles, and the lines of a drag.

import type { Rect, Size } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { sharpContext } from "../../ui/sharp-canvas"
import { handleAt, handlesFor } from "../gestures/handles"
import type { SnapLines } from "../gestures/snapping"
import { monitorView } from "../view/monitor-view"
import { drawSafeMargins } from "../view/safe-margins"
import { boundsOf, cornersOf, type DrawnBox, union } from "./drawn"
import type { ProgramMonitor } from "./program-monitor"

const HANDLE_PX = 7
const GUIDE = "#f43535"

/** The window's own colours, for a canvas. */
interface OverlayColors {
  accent: string
  line: string
}

/** Lines from point to point, in pixels of the monitor, whatever the resolution of the picture. */
interface Mark {
  points: readonly Point[]
  isOpen?: boolean
  color: string
  width: number
  alpha?: number
  isDashed?: boolean
  fill?: { color: string; alpha: number }
}

export class Overlay {
  /** Read with the first draw: to ask for them as the window is built would have it styled twice. */
  #colors: OverlayColors | undefined
  #shown = ""

  constructor(private readonly canvas: HTMLCanvasElement) {}

  /** A film that plays draws thirty pictures a second, and mostly moves nothing of this. `typed` is the text being written. */
  draw(room: Size, monitor: ProgramMonitor, typed: string | undefined): void {
    const { scene } = monitor.drawn()
    const safe = scene && monitorView("program").safeMargins ? boundsOf(scene) : undefined
    this.#colors ??= colorsOf(this.canvas)
    const marks = marksOn(monitor, room, this.#colors, typed)
    const shown = JSON.stringify([room, devicePixelRatio, safe, marks])
    if (shown === this.#shown) return
    this.#shown = shown
    const ctx = sharpContext(this.canvas, room.width, room.height)
    if (safe) drawSafeMargins(ctx, safe.x, safe.y, safe.width, safe.height, 1)
    for (const mark of marks) drawMark(ctx, mark)
  }
}

function colorsOf(canvas: HTMLCanvasElement): OverlayColors {
  const style = getComputedStyle(canvas)
  return { accent: style.getPropertyValue("--accent"), line: style.getPropertyValue("--line-strong") }
}

function drawMark(ctx: CanvasRenderingContext2D, { points, isOpen, color, width, alpha = 1, isDashed, fill }: Mark) {
  ctx.beginPath()
  for (const { x, y } of points) ctx.lineTo(x, y)
  if (!isOpen) ctx.closePath()
  if (fill) {
    ctx.globalAlpha = fill.alpha
    ctx.fillStyle = fill.color
    ctx.fill()
  }
  ctx.globalAlpha = alpha
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.setLineDash(isDashed ? [4, 3] : [])
  ctx.stroke()
}

function marksOn(
  monitor: ProgramMonitor,
  room: Size,
  { accent, line }: OverlayColors,
  typed: string | undefined,
): Mark[] {
  const { project } = monitor
  const drawn = monitor.drawn()
  if (!drawn.scene) return []
  const nodes = project.selection.nodes().filter(({ source }) => source !== typed)
  const hovered = monitor.hovered()
  const isOwnHover = hovered && !project.selection.isSelected(hovered.source)
  const around = nodes.length > 1 && union(nodes.flatMap((node) => drawn.bounds(node) ?? []))
  const held = typed ? undefined : monitor.handled()
  const band = monitor.band()
  const edge = { color: line, width: 1 }
  /** Along the box itself, however it is turned, or around what an element holds that has no box of its own. */
  const outline = (node: SceneNode, width: number, alpha?: number): Mark[] => {
    const box = held?.node === node ? held : drawn.boxOf(node)
    if (box) return [{ points: cornersOf(box), color: accent, width, alpha }]
    const bounds = drawn.bounds(node)
    return bounds ? [{ points: corners(bounds), color: accent, width, alpha, isDashed: true }] : []
  }
  return [
    { ...edge, points: corners(boundsOf(drawn.scene), 0.5) },
    ...(isOwnHover ? outline(hovered, 1, 0.6) : []),
    ...nodes.flatMap((node) => outline(node, 1.5)),
    ...(around ? [{ ...edge, points: corners(around, 0.5) }] : []),
    ...(held ? handleMarks(held, accent) : []),
    ...guideMarks(monitor.guides(), room),
    ...(band
      ? [{ points: corners(band), color: accent, width: 1, alpha: 0.8, fill: { color: accent, alpha: 0.12 } }]
      : []),
  ]
}

function corners({ x, y, width, height }: Rect, outside = 0): Point[] {
  const [left, top, right, bottom] = [x - outside, y - outside, x + width + outside, y + height + outside]
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
}

function handleMarks(box: DrawnBox, color: string): Mark[] {
  return handlesFor(box).map((handle) => {
    const { x, y } = handleAt(box, handle)
    const points = corners({ x, y, width: 0, height: 0 }, HANDLE_PX / 2)
    return { points, color, width: 1.5, fill: { color: "#ffffff", alpha: 1 } }
  })
}

/** Across the whole monitor. */
function guideMarks(lines: SnapLines | undefined, { width, height }: Size): Mark[] {
  if (!lines) return []
  const mark = (from: Point, to: Point): Mark => ({ points: [from, to], isOpen: true, color: GUIDE, width: 1 })
  const pixel = (place: number) => Math.round(place) + 0.5
  return [
    ...lines.x.map((x) => mark({ x: pixel(x), y: 0 }, { x: pixel(x), y: height })),
    ...lines.y.map((y) => mark({ x: 0, y: pixel(y) }, { x: width, y: pixel(y) })),
  ]
}

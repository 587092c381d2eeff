// Pictures of masks, by which agents judge them.

import { maskOutline } from "../../../shared/mask/outline"
import type { Masked, Point, PromptMarks } from "../../../shared/worker/masks"
import { decodePng, newPicture, toPng } from "../picture"
import { composeSheets } from "../sheets/contact-sheet"

type Picture = CanvasRenderingContext2D

/** One frame with its mask, and with a grid by which the next points can be placed. */
export async function segmentPreview(order: Masked & { grid: number; prompts: PromptMarks }): Promise<Uint8Array> {
  const picture = await maskedPicture(order, order.grid)
  paintCoordinates(picture)
  paintPrompts(picture, order.prompts)
  return toPng(picture)
}

/** Frames of a track with their masks, on one sheet. */
export async function segmentSheet(order: {
  frames: readonly (Masked & { label: string })[]
  grid: number
}): Promise<Uint8Array> {
  const cells = await Promise.all(
    order.frames.map(async (frame) => {
      const { canvas } = await maskedPicture(frame, order.grid)
      return { label: frame.label, image: canvas }
    }),
  )
  const [sheet] = await composeSheets(cells, cells[0]!.image, cells.length)
  return sheet!.png
}

async function maskedPicture({ png, field }: Masked, grid: number): Promise<Picture> {
  const frame = await decodePng(png)
  const picture = newPicture(frame.width, frame.height)
  picture.drawImage(frame, 0, 0)
  frame.close()
  if (field) paintMask(picture, field, grid)
  return picture
}

/** Sizes are meant for a picture of 1024 pixels across. */
const unitOf = ({ canvas }: Picture) => canvas.width / 1024

/** Tints all but the object, and draws a line around it that shows on any ground. */
function paintMask(picture: Picture, field: Int8Array, grid: number): void {
  const { width, height } = picture.canvas
  const unit = unitOf(picture)
  const cells = new Path2D()
  maskOutline(field, grid, grid, cells)
  const outline = new Path2D()
  outline.addPath(cells, new DOMMatrix().scale(width / grid, height / grid))
  const around = new Path2D(outline)
  around.rect(0, 0, width, height)
  picture.fillStyle = "rgba(255,0,200,0.5)"
  picture.fill(around, "evenodd")
  picture.lineCap = picture.lineJoin = "round"
  for (const [color, lineWidth] of [
    ["rgba(0,0,0,0.6)", Math.max(2, 4 * unit)],
    ["#FFFFFF", Math.max(1, 1.5 * unit)],
  ] as const) {
    Object.assign(picture, { strokeStyle: color, lineWidth })
    picture.stroke(outline)
  }
}

/** Lines at every tenth, with their numbers along the top and the left. */
function paintCoordinates(picture: Picture): void {
  const { width, height } = picture.canvas
  const unit = unitOf(picture)
  picture.beginPath()
  for (let tenth = 1; tenth < 10; tenth++) {
    const [x, y] = [(tenth * width) / 10, (tenth * height) / 10]
    picture.moveTo(x, 0)
    picture.lineTo(x, height)
    picture.moveTo(0, y)
    picture.lineTo(width, y)
  }
  picture.strokeStyle = "rgba(255,255,255,0.3)"
  picture.lineWidth = Math.max(1, unit)
  picture.stroke()
  for (let tenth = 1; tenth < 10; tenth++) {
    const label = (tenth / 10).toFixed(1)
    pill(picture, label, (tenth * width) / 10, Math.max(9, 14 * unit), "center")
    pill(picture, label, Math.max(2, 3 * unit), (tenth * height) / 10, "start")
  }
}

/** The box, and each point with its number. */
function paintPrompts(picture: Picture, { points = [], exclude = [], box }: PromptMarks): void {
  const { width, height } = picture.canvas
  const unit = unitOf(picture)
  if (box) {
    const [left, top, right, bottom] = box
    picture.save()
    picture.setLineDash([12 * unit, 8 * unit])
    picture.strokeStyle = "#FFC400"
    picture.lineWidth = Math.max(2, 3 * unit)
    picture.strokeRect(left * width, top * height, (right - left) * width, (bottom - top) * height)
    picture.restore()
  }
  const radius = Math.max(5, 8 * unit)
  const mark = ({ x, y }: Point, label: string, fill: string, ring: string) => {
    picture.beginPath()
    picture.arc(x * width, y * height, radius, 0, 2 * Math.PI)
    picture.fillStyle = fill
    picture.fill()
    picture.strokeStyle = ring
    picture.lineWidth = Math.max(1.5, 2.5 * unit)
    picture.stroke()
    // At the right edge there is no room beside it.
    const isLeft = x >= 0.9
    const away = radius + Math.max(3, 5 * unit)
    pill(picture, label, x * width + (isLeft ? -away : away), y * height, isLeft ? "end" : "start")
  }
  for (const [i, point] of points.entries()) mark(point, `+${i + 1}`, "#FFFFFF", "#000000")
  for (const [i, point] of exclude.entries()) mark(point, `−${i + 1}`, "#000000", "#FFFFFF")
}

/** A label with its middle at `y`, and its start, centre or end at `x`. */
function pill(picture: Picture, text: string, x: number, y: number, anchor: "start" | "center" | "end"): void {
  const unit = unitOf(picture)
  picture.font = `600 ${Math.max(10, 13 * unit)}px Inter, system-ui, sans-serif`
  const height = Math.max(14, 20 * unit)
  const width = picture.measureText(text).width + 0.7 * height
  const left = x - { start: 0, center: width / 2, end: width }[anchor]
  picture.beginPath()
  picture.roundRect(left, y - height / 2, width, height, height / 2)
  picture.fillStyle = "rgba(0,0,0,0.65)"
  picture.fill()
  picture.fillStyle = "#FFFFFF"
  picture.textAlign = "center"
  picture.textBaseline = "middle"
  picture.fillText(text, left + width / 2, y)
}

// The page that draws the gallery.

import { newCanvas } from "../../runtime/draw/canvas"
import { drawScene } from "../../runtime/draw/draw-scene"
import { mount, node } from "../../runtime/scene/test-tree"
import { resolveWorld } from "../../runtime/timing/resolve"
import { loadBundledFonts } from "../fonts/load"
import type { Entry } from "./entry"
import { GALLERY } from "./gallery"
import { galleryMedia } from "./media"

/** Pictures side by side on a sheet, and the height of the names under them. */
const COLUMNS = 4
const CAPTION = 26

/** References are kept small. */
const REFERENCE_SCALE = 0.5

export const galleryPage = {
  names: (room: string) => GALLERY[room]!.map(({ name }) => name),
  rooms: () => Object.keys(GALLERY),
  references: () =>
    Object.entries(GALLERY).flatMap(([room, entries]) =>
      entries.filter(({ isReference }) => isReference).map(({ name }) => ({ room, name })),
    ),

  /** One picture as a PNG data address. */
  async picture(room: string, name: string): Promise<string> {
    return (await draw(entryOf(room, name))).toDataURL()
  },

  /** All pictures of a room with their names. */
  async sheet(room: string): Promise<string> {
    const entries = GALLERY[room]!
    const pictures = []
    for (const entry of entries) pictures.push(await draw(entry))
    const width = 480
    const height = Math.max(...pictures.map((picture) => (picture.height * width) / picture.width)) + CAPTION
    const ctx = newCanvas(Math.min(COLUMNS, entries.length) * width, Math.ceil(entries.length / COLUMNS) * height)
    ctx.fillStyle = "#ffffff"
    ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height)
    ctx.fillStyle = "#000000"
    ctx.font = "16px sans-serif"
    for (const [index, picture] of pictures.entries()) {
      const [x, y] = [(index % COLUMNS) * width, Math.floor(index / COLUMNS) * height]
      ctx.drawImage(picture, x, y, width, (picture.height * width) / picture.width)
      ctx.fillText(entries[index]!.name, x + 6, y + height - 8)
    }
    return ctx.canvas.toDataURL()
  },

  async reference(room: string, name: string): Promise<string> {
    return (await draw(entryOf(room, name), REFERENCE_SCALE)).toDataURL()
  },

  /**
   * How far a picture is from its reference: the largest difference of a colour channel, up to 255, averaged over any
   * 8 by 8 pixels. Edges that are smoothed a little differently weigh next to nothing.
   */
  async distance(room: string, name: string, reference: string): Promise<number> {
    const canvas = await draw(entryOf(room, name), REFERENCE_SCALE)
    const ctx = canvas.getContext("2d")!
    ctx.globalCompositeOperation = "difference"
    ctx.drawImage(await createImageBitmap(await (await fetch(reference)).blob()), 0, 0)
    const cells = new OffscreenCanvas(canvas.width / 8, canvas.height / 8).getContext("2d")!
    cells.imageSmoothingQuality = "medium"
    cells.drawImage(canvas, 0, 0, cells.canvas.width, cells.canvas.height)
    const { data } = cells.getImageData(0, 0, cells.canvas.width, cells.canvas.height)
    return data.reduce((worst, value, index) => (index % 4 === 3 ? worst : Math.max(worst, value)), 0)
  },
}

Object.assign(globalThis, { page: galleryPage })

function entryOf(room: string, name: string): Entry {
  const entry = GALLERY[room]?.find((one) => one.name === name)
  if (!entry) throw new Error(`The gallery has no picture ${room}/${name}.`)
  return entry
}

async function draw(entry: Entry, size = 1): Promise<HTMLCanvasElement> {
  const scene = node("scene", { width: 480, height: 270, fill: "#1a202c", ...entry.scene }, ...entry.nodes())
  const stage = node("stage", {}, scene)
  mount(stage)
  const media = { ...galleryMedia, ...entry.media }
  await loadBundledFonts()
  await entry.prepare?.(scene)
  const scale = (entry.scale ?? 1) * size
  const ctx = newCanvas(Number(scene.props.width) * scale, Number(scene.props.height) * scale)
  drawScene(ctx, scene, entry.time ?? 1, { media, spans: resolveWorld(stage, media), scale })
  return ctx.canvas
}

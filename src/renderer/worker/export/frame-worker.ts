// Reads the pictures of an export, drawn ones and frames of films, and turns them into what the encoder wants, while the page
// goes on to the next one.

import { type PixelFormat, PlanarFrames } from "../../../shared/export/planar"
import { DecodedPixels, hasSteps } from "../../host/media/exact/decoded-pixels"
import { type FilmFrame, pictureOf, pictureSizeOf } from "../../host/media/exact/film-frame"
import { PixelMemory } from "../../host/media/exact/pixel-memory"

export interface DrawnFrame extends Partial<FilmFrame> {
  frame: VideoFrame
  format: PixelFormat
  /** The memory that it is read into, which the page shares. */
  bytes: Uint8Array
}

/** Why a frame could not be read, if so. */
export type ReadFrame = { error?: string }

let turn = Promise.resolve()
let planar: PlanarFrames | undefined
const decoded = new DecodedPixels()
const memory = new PixelMemory()

self.onmessage = ({ data }: MessageEvent<DrawnFrame>) => {
  turn = turn.then(async () => {
    const answer = await read(data)
      .then((): ReadFrame => ({}))
      .catch(({ message }: Error): ReadFrame => ({ error: message }))
      .finally(() => data.frame.close())
    postMessage(answer)
  })
}

async function read({ frame, format, bytes, halvings, turns }: DrawnFrame): Promise<void> {
  if (halvings !== undefined && turns !== undefined) return await readFilm({ frame, halvings, turns }, bytes)
  if (format === "rgba") {
    await frame.copyTo(bytes, { format: "RGBA" })
    return
  }
  planar ??= new PlanarFrames(frame.codedWidth, frame.codedHeight)
  await frame.copyTo(planar.pixels, { format: "BGRA" })
  planar.planar(bytes)
}

async function readFilm(film: FilmFrame, planes: Uint8Array): Promise<void> {
  const { width, height } = pictureSizeOf(film)
  if (film.turns === 0 && film.halvings < 2 && hasSteps(width)) {
    await decoded.readPlanes(film.frame, film.halvings > 0, planes)
    return
  }
  planar ??= new PlanarFrames(width, height)
  const pixels = new Int32Array(planar.pixels.buffer, 0, width * height)
  const picture = await pictureOf(film, decoded, memory, true)
  pixels.set(picture.data)
  memory.keep([picture.data])
  planar.planar(planes)
}

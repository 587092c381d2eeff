// Reads the pictures of an export, drawn ones and frames of films, and turns them into what the encoder wants, while the page
// goes on to the next one.

import { type PixelFormat, PlanarFrames } from "../../../shared/export/planar"
import { DecodedPixels, PASS_STEP } from "../../host/media/exact/decoded-pixels"
import { type FilmFrame, pictureOf, pictureSizeOf } from "../../host/media/exact/film-frame"
import { PixelMemory } from "../../host/media/exact/pixel-memory"

export interface DrawnFrame extends Partial<FilmFrame> {
  frame: VideoFrame
  format: PixelFormat
  /** Memory of an earlier answer: to fill fresh memory takes longer than all the rest. */
  spare?: Uint8Array<ArrayBuffer>
}

export type ReadFrame = Uint8Array<ArrayBuffer> | { error: string }

let turn = Promise.resolve()
let planar: PlanarFrames | undefined
const decoded = new DecodedPixels()
const memory = new PixelMemory()

self.onmessage = ({ data }: MessageEvent<DrawnFrame>) => {
  turn = turn.then(async () => {
    const bytes = await read(data)
      .catch((error: Error) => ({ error: error.message }))
      .finally(() => data.frame.close())
    postMessage(bytes satisfies ReadFrame, { transfer: "error" in bytes ? [] : [bytes.buffer] })
  })
}

async function read({ frame, format, spare, halvings, turns }: DrawnFrame): Promise<Uint8Array<ArrayBuffer>> {
  if (halvings !== undefined && turns !== undefined) return readFilm({ frame, halvings, turns }, spare)
  const { codedWidth: width, codedHeight: height } = frame
  if (format === "yuv420p") {
    planar ??= new PlanarFrames(width, height)
    await frame.copyTo(planar.pixels, { format: "BGRA" })
    return planar.planar(spare)
  }
  const pixels = spare ?? new Uint8Array(width * height * 4)
  await frame.copyTo(pixels, { format: "RGBA" })
  return pixels
}

async function readFilm(film: FilmFrame, spare?: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const { width, height } = pictureSizeOf(film)
  if (film.turns === 0 && film.halvings < 2 && width % PASS_STEP === 0) {
    const planes = spare ?? new Uint8Array((width * height * 3) / 2)
    await decoded.readPlanes(film.frame, film.halvings > 0, planes)
    return planes
  }
  planar ??= new PlanarFrames(width, height)
  const pixels = new Int32Array(planar.pixels.buffer, 0, width * height)
  const picture = await pictureOf(film, decoded, memory, true)
  pixels.set(picture.data)
  memory.keep([picture.data])
  return planar.planar(spare)
}

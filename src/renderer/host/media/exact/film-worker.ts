// Decodes one film for a page that draws it. In a worker of its own, a frame is made ready while the page draws another.

import type { Film } from "./film"
import { bytesFrom } from "./film-data"
import { FilmDecoder } from "./film-decoder"
import { halfPicture, halved, mendBlue, type Pixels, type Planes, type Room, turned } from "./pixels"

export interface FilmOrder {
  film: Film
  url: string
}

export interface FrameOrder {
  time: number
  halvings: number
  /** What the page has. */
  shown?: string
  /** Memory of an earlier frame: to fill fresh memory takes longer than to decode. */
  spare?: Pixels["data"]
}

/** Nothing but its name for a frame that the page has. */
export type FrameAnswer = { name: string; pixels?: Pixels } | { error: string }

let film: Film
let decoder: FilmDecoder

self.onmessage = ({ data }: MessageEvent<FilmOrder>) => {
  film = data.film
  decoder = new FilmDecoder(film, bytesFrom(data.url))
  let answered = Promise.resolve()
  self.onmessage = ({ data }: MessageEvent<FrameOrder>) => {
    answered = answered.then(async () => {
      const answer = await read(data).catch((error: Error): FrameAnswer => ({ error: error.message }))
      const memory = "pixels" in answer && answer.pixels ? [answer.pixels.data.buffer] : []
      postMessage(answer, { transfer: memory })
    })
  }
}

async function read({ time, halvings, shown, spare }: FrameOrder): Promise<FrameAnswer> {
  const frame = await decoder.frame(time)
  const name = `${frame.timestamp} ${halvings}`
  if (name === shown) return { name }
  return { name, pixels: await pixelsOf(frame, halvings, spare) }
}

/** What the steps between the decoded frame and the answer leave, used again for the next frame. */
const between: Pixels["data"][] = []

async function pixelsOf(frame: VideoFrame, halvings: number, spare?: Pixels["data"]): Promise<Pixels> {
  if (frame.format !== "I420") throw new Error(`The browser decodes it to ${frame.format}.`)
  const { turns } = film
  const last = Math.max(0, halvings - 1) + (turns === 0 ? 0 : 1)
  let step = 0
  // The last step's memory leaves with the answer.
  const room: Room = (pixels) => {
    const known = step === last ? spare : between[step]
    const data = known?.length === pixels ? known : new Int32Array(pixels)
    if (step < last) between[step] = data
    step++
    return data
  }
  const { width, height } = frame.visibleRect!
  let pixels =
    halvings === 0 ? await wholePicture(frame, room) : halfPicture(width, height, await planesOf(frame), room)
  for (let i = 1; i < halvings; i++) pixels = halved(pixels, room)
  return turns === 0 ? pixels : turned(pixels, turns, room)
}

async function wholePicture(frame: VideoFrame, room: Room): Promise<Pixels> {
  const { width, height } = frame.visibleRect!
  const pixels = { width, height, data: room(width * height) }
  await frame.copyTo(pixels.data, { format: "RGBA", colorSpace: "srgb" })
  mendBlue(pixels, await planesOf(frame))
  return pixels
}

let bytes = new Uint8Array()

async function planesOf(frame: VideoFrame): Promise<Planes> {
  const size = frame.allocationSize()
  if (bytes.length !== size) bytes = new Uint8Array(size)
  const layout = await frame.copyTo(bytes)
  const { matrix, fullRange } = frame.colorSpace
  return { bytes, layout, matrix: matrix ?? "", isFullRange: fullRange ?? false }
}

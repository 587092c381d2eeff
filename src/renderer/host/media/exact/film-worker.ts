// Decodes one film for a page that draws it. In a worker of its own, a frame is made ready while the page draws another.

import type { Film } from "./film"
import { bytesFrom } from "./film-data"
import { FilmDecoder } from "./film-decoder"
import { halved, mendBlue, type Pixels, turned } from "./pixels"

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
  let pixels = await pixelsOf(frame, spare)
  for (let i = 0; i < halvings; i++) pixels = halved(pixels)
  return { name, pixels: film.turns === 0 ? pixels : turned(pixels, film.turns) }
}

let planes = new Uint8Array()

async function pixelsOf(frame: VideoFrame, spare?: Pixels["data"]): Promise<Pixels> {
  if (frame.format !== "I420") throw new Error(`The browser decodes it to ${frame.format}.`)
  const { width, height } = frame.visibleRect!
  const data = spare?.length === width * height ? spare : new Int32Array(width * height)
  const pixels = { width, height, data }
  await frame.copyTo(pixels.data, { format: "RGBA", colorSpace: "srgb" })
  const { matrix, fullRange } = frame.colorSpace
  if (matrix && !fullRange) {
    const bytes = frame.allocationSize()
    if (planes.length !== bytes) planes = new Uint8Array(bytes)
    const [, blues] = await frame.copyTo(planes)
    mendBlue(pixels, planes.subarray(blues!.offset), blues!.stride, matrix)
  }
  return pixels
}

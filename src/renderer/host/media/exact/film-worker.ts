// Decodes one film for a page that draws it. In a worker of its own, a frame is made ready while the page draws another.

import { gradePixels } from "../../../../runtime/grade/colour-table"
import { DecodedPixels } from "./decoded-pixels"
import type { Film } from "./film"
import { bytesFrom } from "./film-data"
import { FilmDecoder } from "./film-decoder"
import type { Frame, PageState } from "./frame-readers"
import { bytesOf, halved, type Pixels, type Room, turned } from "./pixels"

export interface FilmOrder {
  film: Film
  url: string
}

export interface FrameOrder extends PageState {
  time: number
  halvings: number
}

export type FrameAnswer = Frame | { error: string }

let film: Film
let decoder: FilmDecoder

self.onmessage = ({ data }: MessageEvent<FilmOrder>) => {
  film = data.film
  decoder = new FilmDecoder(film, bytesFrom(data.url))
  let answered = Promise.resolve()
  self.onmessage = ({ data }: MessageEvent<FrameOrder>) => {
    answered = answered.then(async () => {
      const answer = await read(data).catch((error: Error): FrameAnswer => ({ error: error.message }))
      const made = "name" in answer ? [answer.pixels, answer.graded] : []
      const memory = made.flatMap((each) => each?.data.buffer ?? [])
      postMessage(answer, { transfer: memory })
    })
  }
}

async function read({ time, halvings, shown, spares, grade }: FrameOrder): Promise<Frame> {
  const frame = await decoder.frame(time)
  const name = `${frame.timestamp} ${halvings}`
  if (name === shown) return { name }
  const pixels = await pixelsOf(frame, halvings, spares.pop())
  return { name, pixels, isOpaque: true, graded: grade ? graded(pixels, grade, spares.pop()) : undefined }
}

function graded({ data }: Pixels, grade: string, spare?: Pixels["data"]): Frame["graded"] {
  const result = spare?.length === data.length ? spare : new Int32Array(data.length)
  gradePixels(bytesOf(data), JSON.parse(grade), bytesOf(result))
  return { grade, data: result }
}

const decoded = new DecodedPixels()
/** What the steps between the decoded frame and the answer leave, used again for the next frame. */
const between: Pixels["data"][] = []

async function pixelsOf(frame: VideoFrame, halvings: number, spare?: Pixels["data"]): Promise<Pixels> {
  const steps = Array<Step>(Math.max(0, halvings - 1)).fill(halved)
  if (film.turns !== 0) steps.push((pixels, room) => turned(pixels, film.turns, room))
  const roomOf =
    (step: number): Room =>
    (size) => {
      // The last step's memory leaves with the answer.
      const isLast = step === steps.length
      const known = isLast ? spare : between[step]
      const data = known?.length === size ? known : new Int32Array(size)
      if (!isLast) between[step] = data
      return data
    }
  let pixels = await decoded.read(frame, halvings > 0, roomOf(0))
  for (const [i, step] of steps.entries()) pixels = step(pixels, roomOf(i + 1))
  return pixels
}

type Step = (pixels: Pixels, room: Room) => Pixels

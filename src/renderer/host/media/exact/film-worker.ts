// Decodes a film for a page that draws it. In a worker of its own, a frame is made ready while the page draws another.

import { DecodedPixels } from "./decoded-pixels"
import type { Film } from "./film"
import { bytesFrom } from "./film-data"
import { FilmDecoder } from "./film-decoder"
import { type Frame, LAST_ANSWER, type PageState } from "./frame-readers"
import type { GradeAnswer, GradeOrder } from "./grade-worker"
import { halved, type Pixels, type Room, turned } from "./pixels"

/** Which film is meant from now on. */
export type FilmOrder = { film: Film; url: string } | "none"

export interface FrameOrder extends PageState {
  time: number
  halvings: number
  grade?: string
}

export type FilmAnswer = Frame | { error: string }

let open: { film: Film; decoder: FilmDecoder } | undefined
/** The name of the frame that was last answered. */
let last: string | undefined

let read = Promise.resolve()
let answered = Promise.resolve()

self.onmessage = ({ data }: MessageEvent<FilmOrder | FrameOrder>) => {
  if (data !== "none" && "time" in data) answer(data)
  else read = read.then(() => openFilm(data))
}

function openFilm(order: FilmOrder): void {
  open?.decoder.close()
  open = order === "none" ? undefined : { film: order.film, decoder: new FilmDecoder(order.film, bytesFrom(order.url)) }
}

function answer(order: FrameOrder): void {
  if (order.grade && !grader) warmUp(order.grade)
  const frame = read.then(() => readFrame(order))
  read = frame.then(
    () => {},
    () => {},
  )
  const graded = frame.then((frame) => withGrade(frame, order))
  // Heard of in its turn.
  graded.catch(() => {})
  answered = answered.then(async () => {
    const answer = await graded.catch((error: Error): FilmAnswer => ({ error: error.message }))
    const made = "name" in answer ? [answer.pixels, answer.graded] : []
    const memory = made.flatMap((each) => each?.data.buffer ?? [])
    postMessage(answer, { transfer: memory })
  })
}

async function readFrame({ time, halvings, shown, spares }: FrameOrder): Promise<Frame> {
  const { film, decoder } = open!
  const frame = await decoder.frame(time)
  const name = `${frame.timestamp} ${halvings}`
  const isShown = name === (shown === LAST_ANSWER ? last : shown)
  last = name
  return isShown
    ? { name }
    : { name, pixels: await pixelsOf(frame, halvings, film.turns, spares.pop()), isOpaque: true }
}

let grader: Worker | undefined
const grading: { resolve(answer: GradeAnswer): void; fail(error: Error): void }[] = []

async function withGrade(frame: Frame, { grade, spares }: FrameOrder): Promise<Frame> {
  if (!frame.pixels || !grade) return frame
  const { plain, graded } = await gradedPixels({ plain: frame.pixels.data, grade, spare: spares.pop() })
  return { ...frame, pixels: { ...frame.pixels, data: plain }, graded: { grade, data: graded } }
}

function gradedPixels(order: GradeOrder): Promise<GradeAnswer> {
  grader ??= openGrader()
  grader.postMessage(order, order.spare ? [order.plain.buffer, order.spare.buffer] : [order.plain.buffer])
  return new Promise((resolve, fail) => grading.push({ resolve, fail }))
}

function openGrader(): Worker {
  const worker = new Worker("grade-worker.js")
  worker.onmessage = ({ data }: MessageEvent<GradeAnswer>) => grading.shift()?.resolve(data)
  worker.onerror = ({ message }) => {
    for (const { fail } of grading.splice(0))
      fail(new Error(message || "The thread that grades frames could not start."))
  }
  return worker
}

/** A thread's first colours take many times as long as any others: these do while the film's first frame is decoded. */
function warmUp(grade: string): void {
  const plain = Int32Array.from({ length: 6 ** 3 }, (_, i) => {
    const [red, green, blue] = [i % 6, Math.floor(i / 6) % 6, Math.floor(i / 36)]
    return (51 * (red | (green << 8) | (blue << 16))) | (255 << 24)
  })
  gradedPixels({ plain, grade }).catch(() => {})
}

const decoded = new DecodedPixels()
/** What the steps between the decoded frame and the answer leave, used again for the next frame. */
const between: Pixels["data"][] = []

async function pixelsOf(frame: VideoFrame, halvings: number, turns: number, spare?: Pixels["data"]): Promise<Pixels> {
  const steps = Array<Step>(Math.max(0, halvings - 1)).fill(halved)
  if (turns !== 0) steps.push((pixels, room) => turned(pixels, turns, room))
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

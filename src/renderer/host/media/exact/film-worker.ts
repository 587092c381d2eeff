// Decodes a film for a page that draws it. In a worker of its own, a frame is made ready while the page draws another.

import { DecodedPixels } from "./decoded-pixels"
import type { Film } from "./film"
import { bytesFrom } from "./film-data"
import { FilmDecoder } from "./film-decoder"
import { type Frame, LAST_ANSWER, type PageState } from "./frame-readers"
import type { GradeAnswer, GradeOrder } from "./grade-worker"
import { halved, type Pixels, turned } from "./pixels"

/** Which film is meant from now on. */
export interface FilmOrder {
  film: Film
  url: string
}

/** None is, until another film comes. */
export type RestOrder = Pick<PageState, "spares">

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

self.onmessage = ({ data }: MessageEvent<FilmOrder | FrameOrder | RestOrder>) => {
  if ("spares" in data) keepMemory(data.spares)
  if ("time" in data) answer(data)
  else read = read.then(() => openFilm("film" in data ? data : undefined))
}

function openFilm(order: FilmOrder | undefined): void {
  open?.decoder.close()
  open = order && { film: order.film, decoder: new FilmDecoder(order.film, bytesFrom(order.url)) }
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

async function readFrame({ time, halvings, shown }: FrameOrder): Promise<Frame> {
  const { film, decoder } = open!
  const frame = await decoder.frame(time)
  const name = `${frame.timestamp} ${halvings}`
  const isShown = name === (shown === LAST_ANSWER ? last : shown)
  last = name
  return isShown ? { name } : { name, pixels: await pixelsOf(frame, halvings, film.turns), isOpaque: true }
}

let grader: Worker | undefined
const grading: { resolve(answer: GradeAnswer): void; fail(error: Error): void }[] = []

async function withGrade(frame: Frame, { grade }: FrameOrder): Promise<Frame> {
  if (!frame.pixels || !grade) return frame
  const { data } = frame.pixels
  const { plain, graded } = await gradedPixels({ plain: data, grade, graded: room(data.length) })
  return { ...frame, pixels: { ...frame.pixels, data: plain }, graded: { grade, data: graded } }
}

function gradedPixels(order: GradeOrder): Promise<GradeAnswer> {
  grader ??= openGrader()
  grader.postMessage(order, [order.plain.buffer, order.graded.buffer])
  return new Promise((resolve, fail) => grading.push({ resolve, fail }))
}

function openGrader(): Worker {
  const worker = new Worker("grade-worker.js")
  worker.onmessage = ({ data }: MessageEvent<GradeAnswer>) => grading.shift()?.resolve(data)
  worker.onerror = ({ message }) => {
    // The next film starts another one.
    worker.terminate()
    grader = undefined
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
  gradedPixels({ plain, grade, graded: new Int32Array(plain.length) }).catch(() => {})
}

const decoded = new DecodedPixels()

async function pixelsOf(frame: VideoFrame, halvings: number, turns: number): Promise<Pixels> {
  let pixels = await decoded.read(frame, halvings > 0, room)
  const steps = Array<(pixels: Pixels) => Pixels>(Math.max(0, halvings - 1)).fill((pixels) => halved(pixels, room))
  if (turns !== 0) steps.push((pixels) => turned(pixels, turns, room))
  for (const step of steps) {
    const last = pixels
    pixels = step(last)
    keepMemory([last.data])
  }
  return pixels
}

/** Memory of earlier frames, of this film or the last one: to fill fresh memory takes longer than to decode. */
const spares: Pixels["data"][] = []
/** Eight frames at 1080p; of larger ones at least what a single frame takes. */
const SPARE_BYTES = 72 << 20
const FEWEST_SPARES = 2

function keepMemory(memory: readonly Pixels["data"][]): void {
  spares.push(...memory)
  const bytes = () => spares.reduce((sum, { byteLength }) => sum + byteLength, 0)
  while (spares.length > FEWEST_SPARES && bytes() > SPARE_BYTES) spares.shift()
}

function room(size: number): Pixels["data"] {
  const at = spares.findLastIndex(({ length }) => length === size)
  return at < 0 ? new Int32Array(size) : spares.splice(at, 1)[0]!
}

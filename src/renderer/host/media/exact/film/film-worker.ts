// Decodes a film for a page that draws it. In a worker of its own, a frame is made ready while the page draws another.

import { type Frame, type FrameRequest, LAST_ANSWER, type PageState } from "../frame"
import { DecodedPixels, isReadable } from "../pixels/decoded-pixels"
import type { GradeAnswer, GradeOrder } from "../pixels/grade-worker"
import { PixelMemory } from "../pixels/pixel-memory"
import { EncoderPlanes } from "./encoder-planes"
import type { Film } from "./film"
import { bytesFrom } from "./film-data"
import { FilmDecoder } from "./film-decoder"
import { pictureOf, pictureSizeOf } from "./film-frame"

/** Which film is meant from now on. */
export interface FilmOrder {
  film: Film
  url: string
}

/** None is, until another film comes. */
export type RestOrder = Pick<PageState, "spares">

export interface FrameOrder extends PageState, Pick<FrameRequest, "time" | "halvings" | "grade" | "alone"> {}

export type FilmAnswer = Frame | { error: string }

let open: { film: Film; decoder: FilmDecoder } | undefined
/** The name of the frame that was last answered. */
let last: string | undefined

const memory = new PixelMemory()
const decoded = new DecodedPixels()
const planes = new EncoderPlanes(decoded, memory)

/**
 * Two chains keep the order. `read` opens films and reads frames one at a time, as a decoder's
 * frame is good only until the next call; `answered` posts in the order of asking, by which the
 * page matches answers.
 */
let read = Promise.resolve()
let answered = Promise.resolve()

self.onmessage = ({ data }: MessageEvent<FilmOrder | FrameOrder | RestOrder>) => {
  if ("spares" in data) memory.keep(data.spares)
  if ("time" in data) answer(data)
  else read = read.then(() => openFilm("film" in data ? data : undefined))
}

/**
 * Runs within the `read` chain, so the former decoder closes only after the frames asked of it
 * before have been read.
 */
function openFilm(order: FilmOrder | undefined): void {
  open?.decoder.close()
  open = order && { film: order.film, decoder: new FilmDecoder(order.film, bytesFrom(order.url)) }
}

function answer(order: FrameOrder): void {
  if (order.grade && !grader) warmUp(order.grade)
  const frame = read.then(() => readFrame(order))
  // A failed frame must not stop the ones behind it, so both outcomes let the chain go on. It
  // doesn't wait for grading either: the next frame is read meanwhile.
  read = frame.then(
    () => {},
    () => {},
  )
  const graded = frame.then((frame) => withGrade(frame, order))
  // Heard of in its turn.
  graded.catch(() => {})
  answered = answered.then(async () => {
    // A failure becomes an answer too: without one, the page would give the next answer to the
    // wrong request.
    const answer = await graded.catch((error: Error): FilmAnswer => ({ error: error.message }))
    const made: Partial<Frame> = "name" in answer ? answer : {}
    const handed = [made.pixels?.data.buffer, made.graded?.data.buffer, made.planes?.buffer]
    postMessage(answer, { transfer: handed.filter((each) => each !== undefined) })
  })
}

async function readFrame({ time, halvings, shown, alone }: FrameOrder): Promise<Frame> {
  const { film, decoder } = open!
  const frame = await decoder.frame(time)
  const whole = { frame, halvings, turns: film.turns }
  const { width, height } = pictureSizeOf(whole)
  const isWanted = width === alone?.width && height === alone.height && isReadable(frame)
  // Frame 12, halved once and given as a picture, is "12 1 false". The form belongs to the name,
  // so the same frame in another form doesn't count as shown.
  const name = `${frame.timestamp} ${halvings} ${isWanted}`
  // Compared before `last` is replaced, since `LAST_ANSWER` means the answer before this one.
  const isShown = name === (shown === LAST_ANSWER ? last : shown)
  last = name
  if (isShown) return { name }
  if (isWanted) return { name, planes: await planes.of(whole) }
  return { name, pixels: await pictureOf(whole, decoded, memory), isOpaque: true }
}

let grader: Worker | undefined
const grading: { resolve(answer: GradeAnswer): void; fail(error: Error): void }[] = []

async function withGrade(frame: Frame, { grade }: FrameOrder): Promise<Frame> {
  if (!frame.pixels || !grade) return frame
  const { data } = frame.pixels
  // The order takes the buffer of `data` along and leaves it empty here, so the pixels that go to
  // the page must be the `plain` that comes back.
  const { plain, graded } = await gradedPixels({ plain: data, grade, graded: memory.take(data.length) })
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
    // Emptied as it fails, so that the next grader's first answer doesn't meet a request of this
    // one.
    for (const { fail } of grading.splice(0))
      fail(new Error(message || "The thread that grades frames could not start."))
  }
  return worker
}

/** A thread's first colours take many times as long as any others: these do while the film's first frame is decoded. */
function warmUp(grade: string): void {
  // Six levels of each channel, 51 apart, give 216 opaque colours. For `i` = 47 the levels are 5,
  // 1 and 1, so red is 255, green 51 and blue 51; 5 × 51 just fits a byte, so no channel spills
  // into the next.
  const plain = Int32Array.from({ length: 6 ** 3 }, (_, i) => {
    const [red, green, blue] = [i % 6, Math.floor(i / 6) % 6, Math.floor(i / 36)]
    return (51 * (red | (green << 8) | (blue << 16))) | (255 << 24)
  })
  // Its answer takes a place in `grading` like the others, though nobody uses it.
  gradedPixels({ plain, grade, graded: new Int32Array(plain.length) }).catch(() => {})
}

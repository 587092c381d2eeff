import { setImmediate } from "node:timers/promises"
import { sampleTime } from "../sample-plan"
import { dot, type VectorFile, vectorOf } from "../vector-file"

// Frames that fit a description, put together to the moments that they are of.

/** The most moments that a search looks at closely, and finds. */
export const MAX_MOMENTS = 12

/** A neighbouring frame belongs to a moment while it fits no worse than the best one by this. */
const MOMENT_DROP = 0.06

/** Two moments of a file that are so alike show the same shot. */
const SAME_SHOT = 0.95

/** What a frame scores that is of a moment already. */
const TAKEN = Number.NEGATIVE_INFINITY

export interface FrameHit {
  /** Which of the searched files. */
  file: number
  /** Which of its frames. */
  index: number
  score: number
}

export interface Moment {
  file: number
  /** Seconds of the file. */
  start: number
  end: number
  /** Its best frame. */
  time: number
  score: number
  vector: Float32Array
}

/** Windows wait while frames are scored, so that is done in turns. */
const FRAMES_IN_A_TURN = 4000

/** How well each frame fits, the best first. */
export async function scoreFrames(files: readonly VectorFile[], query: Float32Array): Promise<FrameHit[]> {
  const hits: FrameHit[] = []
  let turn = FRAMES_IN_A_TURN
  for (const [file, searched] of files.entries()) {
    for (let index = 0; index < searched.count; index++) {
      hits.push({ file, index, score: dot(vectorOf(searched, index), query) })
    }
    if (hits.length < turn) continue
    turn = hits.length + FRAMES_IN_A_TURN
    await setImmediate()
  }
  return hits.sort((a, b) => b.score - a.score)
}

/** The moments that frames belong to, the best first. A shot in which nothing changes is one, however long. */
export function* groupMoments(files: readonly VectorFile[], hits: readonly FrameHit[]): Generator<Moment> {
  const free = files.map(({ count }) => new Float64Array(count).fill(TAKEN))
  for (const { file, index, score } of hits) free[file]![index] = score
  for (const { file, index, score } of hits) {
    const scores = free[file]!
    if (scores[index] === TAKEN) continue
    scores[index] = TAKEN
    const joins = (neighbour: number) => scores[neighbour]! >= score - MOMENT_DROP
    let [from, to] = [index, index]
    while (joins(from - 1)) scores[--from] = TAKEN
    while (joins(to + 1)) scores[++to] = TAKEN
    const searched = files[file]!
    yield {
      file,
      start: Math.max(0, sampleTime(searched, from) - searched.step / 2),
      end: Math.min(searched.duration, sampleTime(searched, to) + searched.step / 2),
      time: sampleTime(searched, index),
      score,
      vector: vectorOf(searched, index),
    }
  }
}

/** Twice as many as wanted, since a closer look changes their order. */
export function overFetch(files: readonly VectorFile[], hits: readonly FrameHit[], limit: number): Moment[] {
  const most = Math.min(2 * limit, MAX_MOMENTS)
  const taken: Moment[] = []
  for (const moment of groupMoments(files, hits)) {
    if (taken.length === most) break
    if (!repeats(moment, taken)) taken.push(moment)
  }
  return taken
}

/** Keeps the first moment of each shot. */
export function dropRepeats(moments: readonly Moment[]): Moment[] {
  const kept: Moment[] = []
  for (const moment of moments) if (!repeats(moment, kept)) kept.push(moment)
  return kept
}

const repeats = (moment: Moment, others: readonly Moment[]) =>
  others.some(({ file, vector }) => file === moment.file && dot(vector, moment.vector) >= SAME_SHOT)

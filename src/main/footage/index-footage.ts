import { stat } from "node:fs/promises"
import { canceled, Failure } from "../../shared/failure"
import { joined } from "../../shared/numbers"
import { sentenceOf } from "../../shared/text/plain-words"
import { sumOf } from "../files/content/sums"
import { makeFolder } from "../files/paths"
import { framesAt, HOLD_LAST_FRAME } from "../media/frames/picture-input"
import { readRawFrames } from "../media/frames/raw-frames"
import { probe } from "../media/probe"
import { FRAME_BYTES, FRAME_SIZE } from "../model-process/frames/model-input"
import { type Embedder, modelFailure } from "./embedder"
import { type SamplePlan, samplePlan } from "./sample-plan"
import { isAsIndexed, Sidecar } from "./sidecar"

const BATCH_FRAMES = 16

/** Frames lose what lies beside their middle square. */
const MIDDLE_SQUARE = `scale=${FRAME_SIZE}:${FRAME_SIZE}:force_original_aspect_ratio=increase:flags=bicubic,crop=${FRAME_SIZE}:${FRAME_SIZE}`

export interface FootageFile {
  /** As a source names it. */
  src: string
  abs: string
}

export interface IndexOptions {
  /** The project's `footageDir`. */
  dir: string
  files: readonly FootageFile[]
  /** Seconds between the frames that are looked at. Without it, what was made with any spacing stays. */
  every?: number
  /** Where the files are the whole library: whether another one in the index is gone for good. */
  isGone?(src: string): Promise<boolean>
  embedder: Embedder
  signal?: AbortSignal
  /** How far the whole run is, from 0 to 1, and which file it is at. */
  tell?(done: number, src: string): void
}

export interface IndexReport {
  indexed: number
  unchanged: number
  /** Vectors made now. */
  frames: number
  failed: { path: string; reason: string }[]
  /** Files in the index now. */
  total: number
}

const indexing = new Set<string>()

/** Has a project's index tell of these files as they are now. Only what is new to it costs more than a look. */
export async function indexFootage(options: IndexOptions): Promise<IndexReport> {
  const { dir } = options
  if (indexing.has(dir)) {
    throw new Failure(
      "busy",
      "This project is already being indexed. Wait for that call to finish, then search; do not start another.",
    )
  }
  indexing.add(dir)
  try {
    await makeFolder(dir)
    return await new IndexRun(options, await Sidecar.read(dir)).run()
  } finally {
    indexing.delete(dir)
  }
}

class IndexRun {
  #isPrepared = false
  /** Why the model does not work: that would meet every other file too, so it ends the run. */
  #broken: Error | undefined

  constructor(
    private readonly options: IndexOptions,
    private readonly sidecar: Sidecar,
  ) {}

  async run(): Promise<IndexReport> {
    const { files, signal, tell } = this.options
    // Even if this run is stopped before its first file is done, the project's footage joins by itself from now on.
    if (!this.sidecar.isBegun) await this.sidecar.save()
    const report: IndexReport = { indexed: 0, unchanged: 0, frames: 0, failed: [], total: 0 }
    for (const [i, file] of files.entries()) {
      if (signal?.aborted) throw canceled()
      const told = (done: number) => tell?.((i + done) / files.length, file.src)
      told(0)
      try {
        const frames = await this.#index(file, told)
        report.frames += frames
        if (frames > 0) report.indexed++
        else report.unchanged++
      } catch (error) {
        if (signal?.aborted) throw canceled()
        if (this.#broken) throw this.#broken
        report.failed.push({ path: file.src, reason: sentenceOf(error) })
      }
    }
    await this.#prune()
    await this.sidecar.save()
    await this.sidecar.sweep()
    return { ...report, total: this.sidecar.files.size }
  }

  /** Gives how many frames had to be looked at. */
  async #index({ src, abs }: FootageFile, told: (done: number) => void): Promise<number> {
    const { every, signal } = this.options
    const { files } = this.sidecar
    const now = await stat(abs)
    const { size, mtimeMs } = now
    const { type, tracks, ...probed } = await probe(abs, signal)
    if (type !== "video" && type !== "image") {
      throw new Error(type === "audio" ? "it is audio" : "it is not a video or image")
    }
    const duration = type === "video" ? (probed.duration ?? 0) : 0
    const plan = samplePlan(duration, every)
    const suits = (made?: { step: number }) =>
      made !== undefined && (every === undefined || Math.abs(made.step - plan.step) <= 1e-6)

    const known = files.get(src)
    if (known && isAsIndexed(now, known) && suits(await this.sidecar.vectors(known.hash))) return 0

    const hash = await sumOf(abs, { signal })
    const made = await this.sidecar.vectors(hash)
    if (suits(made)) {
      files.set(src, { hash, size, mtimeMs, step: made!.step })
      await this.sidecar.save()
      return 0
    }
    await this.#prepare()
    const { vectors, count } = await this.#embed(abs, plan, told)
    const fps = Math.round(tracks.find(({ type }) => type === "video")?.fps ?? 0) || 30
    const { first, step } = plan
    const dim = vectors.length / count
    await this.sidecar.keepVectors(hash, { dim, duration, fps, first, step, count, vectors })
    files.set(src, { hash, size, mtimeMs, step })
    await this.sidecar.save()
    return count
  }

  async #prepare(): Promise<void> {
    if (this.#isPrepared) return
    const { embedder, signal } = this.options
    await embedder.prepare(signal).catch(this.#break)
    this.#isPrepared = true
  }

  async #embed(abs: string, { first, step, count }: SamplePlan, told: (done: number) => void) {
    const { embedder, signal } = this.options
    const vectors: Float32Array[] = []
    let read = 0
    const frames = {
      start: first,
      vf: `${step > 0 ? framesAt(1 / step) : `${HOLD_LAST_FRAME},${framesAt(1)}`},${MIDDLE_SQUARE}`,
      ...{ frameBytes: FRAME_BYTES, batchFrames: BATCH_FRAMES, maxFrames: count, signal },
    }
    await readRawFrames(abs, frames, async (rgb, frames) => {
      const batch = embedder.images(rgb, frames, signal)
      const next = "Call footage_index again; finished files are kept."
      vectors.push(await batch.catch(modelFailure(next)).catch(this.#break))
      read += frames
      told(read / count)
    })
    if (read === 0) throw new Error("no frames could be read from it")
    return { vectors: joined(vectors), count: read }
  }

  #break = (error: Error): never => {
    this.#broken = error
    throw error
  }

  async #prune(): Promise<void> {
    const { files, isGone } = this.options
    const given = new Set(files.map(({ src }) => src))
    for (const src of this.sidecar.files.keys()) {
      if (!given.has(src) && (await isGone?.(src))) this.sidecar.files.delete(src)
    }
  }
}

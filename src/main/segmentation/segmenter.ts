import { randomUUID } from "node:crypto"
import { readdir } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import pLimit from "p-limit"
import { appEnv } from "../../shared/env"
import { Failure } from "../../shared/failure"
import type { Findings } from "../../shared/mask/findings"
import { round } from "../../shared/numbers"
import { sentenceOf } from "../../shared/text/plain-words"
import { timecode } from "../../shared/time"
import { outputFile, saveOutput } from "../calls/output"
import type { ToolImage } from "../calls/tool"
import { useFolder } from "../files/folders/in-use"
import { madeFiles } from "../files/project/made-files"
import { toldPlainly } from "../files/writing/disk-errors"
import { log } from "../log/log"
import { grabFrames } from "../media/frames/grab-frame"
import { probe } from "../media/probe"
import type { Models } from "../models/models"
import { removeVerified } from "../models/status"
import { untilAborted } from "../processes/until-aborted"
import type { Projects } from "../projects/projects"
import type { ProjectRecord } from "../registry/registry"
import type { Worker } from "../windows/worker"
import { type FrameSpan, frameSpan } from "./frame-span"
import { type MaskTarget, maskTarget } from "./mask-target"
import { type ModelId, SAM_MODELS, samFiles, samModel } from "./sam-models"

interface SegmenterUses {
  models: Pick<Models, "folder" | "prepare" | "progress" | "status">
  worker: Worker
  projects: Pick<Projects, "get" | "emit">
}

export interface SegmentInput {
  /** The video as whoever asks names it. */
  path: string
  /** Seconds in the video, of the frame on which the object is shown. */
  time: number
  /** From 0 to 1 across and down. */
  points?: Point[]
  exclude?: Point[]
  box?: [left: number, top: number, right: number, bottom: number]
  preview?: boolean
  start?: number
  end?: number
  model?: ModelId
  output?: string
}

interface Point {
  x: number
  y: number
}

export interface SegmentContext {
  projectId?: string
  /** The absolute path of the video. */
  abs: string
  signal: AbortSignal
  /** Hears of the frames that are done. */
  onProgress?(done: number, total: number): void
}

interface Segmented {
  output: object
  images?: ToolImage[]
}

/** What was looked for, in seconds of the video. */
interface Looked {
  model: ModelId
  frameRate: number
  start: number
  end: number
  frames: number
}

/** A mask on its way into a project's library, or the end that it came to. */
export interface MaskRow extends Looked, Partial<Findings> {
  id: string
  /** In the library. */
  src: string
  video: string
  state: "loading" | "tracking" | "done" | "failed"
  /** From 0 to 1. */
  progress: number | null
  error?: string
  /** A picture of the track. */
  image?: string
}

interface Order extends FrameSpan {
  path: string
  source: string
  fps: number
  width: number
  height: number
  points: (Point & { label: number })[]
}

/** Ended rows that a project keeps besides a new one. */
const KEEP_ROWS = 20
const PREVIEW_WIDTH = 1024
const SHEET_WIDTH = 512

/** Finds objects in videos and follows them, for masks that are used in films. */
export class Segmenter {
  readonly #rows = new Map<string, MaskRow[]>()
  readonly #heard = new Map<string, (done: number, total: number) => void>()
  /** Files that tracks under way will write. */
  readonly #reserved = new Set<string>()
  /** The worker has one model at work. What waits here has all of its time once it begins. */
  readonly #inTurn = pLimit(1)

  constructor(private readonly uses: SegmenterUses) {}

  /** The models, and how far those are that are being downloaded. */
  status() {
    return Promise.all(
      SAM_MODELS.map(async ({ id, manifest }) => {
        const status = await this.uses.models.status(manifest)
        return { ...status, id, progress: this.#downloaded(id) }
      }),
    )
  }

  /** Gives the model's folder, once it is all there. A download goes on for the next one who needs it. */
  async ensure(id: ModelId, signal?: AbortSignal): Promise<string> {
    const { manifest } = samModel(id)
    await untilAborted(this.uses.models.prepare(manifest), signal)
    const folder = this.uses.models.folder(manifest)
    await removeOlder(folder, id)
    return folder
  }

  /** The masks of a project since the app was started, the oldest first. */
  list(project: string): MaskRow[] {
    return (this.#rows.get(project) ?? []).map((row) => ({
      ...row,
      progress: row.state === "loading" ? this.#downloaded(row.model) : row.progress,
    }))
  }

  /** The worker tells how far a track is. */
  progress(job: string, done: number, total: number): void {
    this.#heard.get(job)?.(done, total)
  }

  /**
   * Shows the object on one frame, or follows it. A track into a project's library goes on after the answer; any other is
   * done with it.
   */
  async run(input: SegmentInput, context: SegmentContext): Promise<Segmented> {
    const { preview, model = "tiny" } = input
    const order = await orderOf(input, context)
    samModel(model)
    const { fps, first, count } = order
    const looked: Looked = {
      model,
      frameRate: round(fps),
      start: round(first / fps),
      end: round((first + count) / fps),
      frames: count,
    }
    if (preview) return this.#preview(input, order, looked, context.signal)
    const project = context.projectId === undefined ? undefined : this.uses.projects.get(context.projectId)
    const place = { dir: project?.dir, video: input.path, reserved: this.#reserved }
    const target = await maskTarget(input.output, place)
    if (project && target.src !== undefined) return this.#trackBehind(project, target, order, looked)
    const job = randomUUID()
    const { onProgress } = context
    const { image, png, ...found } = await this.#track(job, target, order, looked, onProgress, context.signal)
    return {
      output: { image, path: target.file, state: "done", ...looked, ...found },
      images: [{ path: image, png }],
    }
  }

  async #preview(input: SegmentInput, order: Order, looked: Looked, signal: AbortSignal): Promise<Segmented> {
    const { frames, grid, ...found } = await this.#segment(looked.model, { ...order, preview: true }, signal)
    const { points, exclude, box } = input
    const [png] = await framesOf(order, [order.seedFrame], PREVIEW_WIDTH, signal)
    const marked = { png: png!, field: frames[0]!.field, grid, prompts: { points, exclude, box } }
    const picture = await this.uses.worker.ask("segment:preview-image", marked, signal)
    const image = await savePicture(picture)
    return { output: { image, ...looked, ...found }, images: [{ path: image, png: picture }] }
  }

  #trackBehind({ id: project, dir }: ProjectRecord, target: MaskTarget, order: Order, looked: Looked): Segmented {
    const { file, src } = target as Required<MaskTarget>
    const row: MaskRow = { id: randomUUID(), src, video: order.source, state: "loading", progress: null, ...looked }
    const rows = this.#rows.get(project) ?? []
    const isKept = ({ state }: MaskRow, i: number) =>
      state === "loading" || state === "tracking" || i >= rows.length - KEEP_ROWS
    this.#rows.set(project, [...rows.filter(isKept), row])
    const onProgress = (done: number, total: number) => {
      Object.assign(row, { state: "tracking", progress: round(done / total) })
    }
    useFolder(dir, () => this.#track(row.id, target, order, looked, onProgress)).then(
      ({ png: _png, backend: _backend, ...found }) => {
        Object.assign(row, { state: "done", progress: 1, ...found })
        this.uses.projects.emit("assets", project)
      },
      (error) => {
        const message = sentenceOf(toldPlainly(error))
        Object.assign(row, { state: "failed", progress: null, error: message })
        log("warn", `[segment] no mask of ${order.path}: ${message}`)
      },
    )
    return { output: { path: file, src, state: "tracking", ...looked } }
  }

  /** Follows the object, writes its mask, and makes a picture of the track. */
  async #track(
    jobId: string,
    { file, home }: MaskTarget,
    order: Order,
    { model }: Looked,
    onProgress = (_done: number, _total: number) => {},
    signal?: AbortSignal,
  ) {
    this.#heard.set(jobId, onProgress)
    this.#reserved.add(file)
    try {
      const { mask, frames, grid, ...found } = await this.#segment(model, { ...order, jobId }, signal)
      await (await madeFiles(home)).save(file, mask!)
      const indices = frames.map(({ index }) => index)
      const pngs = await framesOf(order, indices, SHEET_WIDTH, signal)
      const cells = frames.map(({ index, field }, i) => {
        return { png: pngs[i]!, field, label: timecode(index / order.fps, order.fps) }
      })
      const png = await this.uses.worker.ask("segment:sheet", { frames: cells, grid }, signal)
      return { ...found, png, image: await savePicture(png) }
    } finally {
      this.#heard.delete(jobId)
      this.#reserved.delete(file)
    }
  }

  async #segment(id: ModelId, order: Order & { preview?: boolean; jobId?: string }, signal?: AbortSignal) {
    const folder = await this.ensure(id, signal)
    const { imageSize, manifest } = samModel(id)
    const backend = appEnv("SAM_BACKEND")
    const forced = backend === "wasm" || backend === "webgpu" ? ({ backend } as const) : {}
    const spec = { repo: basename(manifest.id), imageSize, files: samFiles(folder), ...forced }
    const segmented = this.#inTurn(() => {
      signal?.throwIfAborted()
      return this.uses.worker.ask("segment", { ...order, spec }, signal)
    })
    return untilAborted(segmented, signal)
  }

  #downloaded(id: ModelId): number | null {
    const progress = this.uses.models.progress(samModel(id).manifest)
    return progress ? progress.received / (progress.total || 1) : null
  }
}

async function orderOf(input: SegmentInput, { abs, signal }: SegmentContext): Promise<Order> {
  const { points = [], exclude = [], box } = input
  const { type, tracks, duration = 0 } = await probe(abs, signal)
  const video = tracks.find((track) => track.type === "video")
  if (type !== "video" || !video) throw new Failure("wrong-kind", `${basename(abs)} is not a video.`)
  const fps = video.fps || 30
  return {
    ...{ path: abs, source: input.path, fps },
    ...{ width: video.width ?? 1920, height: video.height ?? 1080 },
    ...frameSpan(input, duration ?? 0, fps),
    points: [
      ...points.map((point) => ({ ...point, label: 1 })),
      ...exclude.map((point) => ({ ...point, label: 0 })),
      ...(box ? [{ x: box[0], y: box[1], label: 2 }, { x: box[2], y: box[3], label: 3 }] : []), // biome-ignore format: one line a kind
    ],
  }
}

async function framesOf(
  { path, fps }: Order,
  frames: readonly number[],
  maxWidth: number,
  signal?: AbortSignal,
): Promise<Uint8Array[]> {
  const times = frames.map((frame) => frame / fps)
  const grabbed = await grabFrames(path, times, { maxWidth, signal })
  return grabbed.map((png) => {
    if (png instanceof Error) throw png
    return png
  })
}

async function savePicture(png: Uint8Array): Promise<string> {
  return saveOutput(await outputFile(undefined, "segment", "png"), png)
}

/** Removes what earlier releases of a model left beside it. */
async function removeOlder(folder: string, id: ModelId): Promise<void> {
  const names = await readdir(dirname(folder))
  const older = names.filter((name) => name.includes(`sam2.1-${id}-`) && name !== basename(folder))
  for (const name of older) await removeVerified(join(dirname(folder), name))
}

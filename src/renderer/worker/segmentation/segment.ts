import pLimit from "p-limit"
import { findings } from "../../../shared/mask/findings"
import { encodeMask, type MaskFrame } from "../../../shared/mask/mask-file"
import type { SamModelFiles, Segmented, SegmentOrder } from "../../../shared/worker/masks"
import { bridge } from "../../host/bridge"
import { SamModel } from "./sam-model"
import { sampleIndices, trackSpan } from "./track-span"

/** One model at work at a time, on one order. */
const inTurn = pLimit(1)
let model: SamModel | undefined
/** The frame that the model has ready for other points. */
let previewed = ""

/** Finds an object in a video: on the frame that its points are on, or in a whole span as the bytes of a mask file. */
export const segment = (order: SegmentOrder, signal: AbortSignal): Promise<Segmented> =>
  inTurn(async () => {
    const key = `sam:${order.jobId ?? "preview"}`
    try {
      return order.preview ? await previewFrame(order, key) : await track(order, key, signal)
    } finally {
      bridge.invoke("media:frames-close", key).catch(() => {})
    }
  })

async function previewFrame(order: SegmentOrder, key: string) {
  const { path, fps, seedFrame, points, spec } = order
  const model = await modelFor(spec)
  const frame = `${path}|${fps}|${seedFrame}`
  const rgba = frame === previewed ? undefined : await readFrame(order, model, key, seedFrame)
  const found = await model.ask("preview", points, rgba)
  previewed = frame
  return answer(model, [found], 0, seedFrame, fps, [0])
}

async function track(order: SegmentOrder, key: string, signal: AbortSignal) {
  const { fps, width, height, first, count, seedFrame, points, source, spec } = order
  const seed = seedFrame - first
  if (!(seed >= 0 && seed < count)) {
    throw new Error(`Frame ${seedFrame} is not inside the tracked span of ${count} frames from ${first}.`)
  }
  const model = await modelFor(spec)
  await model.ask("release")
  previewed = ""
  const frames = await trackSpan({
    ...{ seed, count, signal },
    read: (index, isBackward) => readFrame(order, model, isBackward ? `${key}:back` : key, first + index),
    begin: (rgba) => model.ask("seed", rgba, points, seed),
    follow: (rgba, index) => model.ask("track", rgba, index, count),
    rewind: () => model.ask("rewind"),
    onFrame: progressReporter(order),
  })
  const recipe = { model: spec.repo, source, first, seedFrame, points }
  const grid = { gridWidth: model.grid, gridHeight: model.grid }
  const mask = encodeMask({ ...grid, width, height, frameRate: fps, recipe }, frames)
  return { ...answer(model, frames, seed, first, fps, sampleIndices(count)), mask }
}

function answer(model: SamModel, frames: MaskFrame[], seed: number, first: number, fps: number, shown: number[]) {
  return {
    backend: model.backend,
    grid: model.grid,
    frames: shown.map((index) => ({ index: first + index, field: frames[index]!.field })),
    ...findings(frames, seed, first, fps, model.grid),
  }
}

/** The model stays for the next order: to load it takes as long as many frames. */
async function modelFor(spec: SamModelFiles): Promise<SamModel> {
  if (model?.spec.repo === spec.repo) return model
  model?.close()
  model = undefined
  previewed = ""
  model = await SamModel.open(spec)
  return model
}

async function readFrame(
  { path, fps }: SegmentOrder,
  { frameSide: side }: SamModel,
  key: string,
  frame: number,
): Promise<Uint8Array> {
  const request = { path, time: frame / fps, fps, width: side, height: side, flags: "area" } as const
  const read = await bridge.invoke("media:frame", key, request)
  if (read?.data.length === 4 * side ** 2) return read.data
  throw new Error(`Could not read frame ${frame} of ${path} at ${side}×${side}.`)
}

const PROGRESS_MS = 250

/** Tells of the first frame and of the last, and now and then of one between. */
function progressReporter({ jobId, count }: SegmentOrder): () => void {
  let done = 0
  let toldMs = Number.NEGATIVE_INFINITY
  return () => {
    done++
    const now = performance.now()
    if (!jobId || (done < count && now - toldMs <= PROGRESS_MS)) return
    toldMs = now
    bridge.invoke("media:sam-progress", jobId, done, count).catch(() => {})
  }
}

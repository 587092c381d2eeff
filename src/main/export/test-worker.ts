import { rm } from "node:fs/promises"
import { type FrameReply, FrameWindow, framesInFlight } from "../../shared/export/frame-window"
import type { AudioClip, ExportPlan } from "../../shared/export/plan"
import { type PixelFormat, PlanarFrames } from "../../shared/export/planar"
import type { ExportConfig } from "../../shared/export/settings"
import { SpareMemory } from "../../shell/calls/spare-memory"
import { Exporter } from "./exporter"
import { frameStreamHandlers } from "./frame-stream"
import type { ExportRequest, Job } from "./queue/job"

// The hidden worker's side of an export, for tests without any window.

/** Red, green, blue and opacity, each up to 255. */
export type Pixel = readonly [number, number, number, number]

export interface TestScene extends Partial<ExportPlan> {
  /** What a frame shows; grey, unless a test cares. */
  picture?(frame: number): Uint8Array
  /** Runs before each frame is sent. */
  before?(frame: number): unknown
}

export class TestWorker {
  /** As in the app, a frame lands where an earlier one was. */
  readonly #memory = new SpareMemory()
  readonly #handlers: Record<string, (...values: never[]) => unknown>

  constructor(readonly exporter = new Exporter(rm)) {
    this.#handlers = frameStreamHandlers(exporter, (frame) => this.#memory.give(frame))
  }

  /** Asks for a file and draws it. */
  export(path: string, scene: TestScene, config: ExportConfig = {}, request: Partial<ExportRequest> = {}): Job {
    const job = this.exporter.createJob({ projectId: "project", sceneId: "scene", path, config, ...request })
    // Why it stopped early stands on the job.
    this.draw(job.id, scene).catch(() => {})
    return job
  }

  async draw(job: string, { picture, before, ...scene }: TestScene): Promise<void> {
    const plan = planOf(scene)
    const { width, height, frames } = plan
    const { ok, pixels } = await this.invoke<{ ok: boolean; pixels?: PixelFormat }>("export:begin", job, plan)
    if (!ok) throw new Error("The export could not start")
    const grey = paint(width, height, () => [128, 128, 128, 255])
    const window = new FrameWindow(framesInFlight(width * height * 4))
    for (let frame = 0; frame < frames; frame++) {
      await before?.(frame)
      const shown = inForm(pixels, picture?.(frame) ?? grey, plan)
      const sent = this.#memory.take(shown.length)
      sent.set(shown)
      await window.push(this.invoke<FrameReply>("export:frame", job, sent, frame))
    }
    await window.drain()
    await this.invoke("export:end", job)
  }

  async invoke<T>(channel: string, ...values: unknown[]): Promise<T> {
    return (await this.#handlers[channel]!(...(values as never[]))) as T
  }
}

/** Whoever times an export shows the same pictures again and again: to turn them takes longer than to encode them. */
const turned = new WeakMap<Uint8Array, Uint8Array>()

/** A picture as it reaches the encoder. */
export function inForm(pixels: PixelFormat | undefined, rgba: Uint8Array, plan: ExportPlan): Uint8Array {
  if (pixels !== "yuv420p") return rgba
  const known = turned.get(rgba) ?? planar(rgba, plan)
  turned.set(rgba, known)
  return known
}

function planar(rgba: Uint8Array, { width, height }: ExportPlan): Uint8Array {
  const frames = new PlanarFrames(width, height)
  // Browsers hand over blue first.
  const bgra = new Uint32Array(rgba.slice().buffer).map(
    (p) => (p & 0xff00ff00) | ((p & 0xff) << 16) | ((p >>> 16) & 0xff),
  )
  frames.pixels.set(new Uint8Array(bgra.buffer))
  return frames.planar()
}

export function paint(width: number, height: number, pixel: (x: number, y: number) => Pixel): Uint8Array {
  const picture = new Uint8Array(width * height * 4)
  for (let i = 0; i < width * height; i++) picture.set(pixel(i % width, Math.floor(i / width)), i * 4)
  return picture
}

export function planOf({ fps = 30, frames = 15, ...scene }: Partial<ExportPlan>): ExportPlan {
  return { width: 128, height: 96, audio: [], alpha: false, ...scene, fps, frames, duration: frames / fps }
}

export function clipOf(path: string, clip: Partial<AudioClip> = {}): AudioClip {
  const whole = { at: 0, sourceStart: 0, duration: 1, rate: 1, volumeDb: 0, sceneDb: 0 }
  return { path, ...whole, ...clip }
}

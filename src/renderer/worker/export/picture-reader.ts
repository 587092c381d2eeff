import type { ExportPlan } from "../../../shared/export/plan"
import type { PixelFormat } from "../../../shared/export/planar"
import { newPicture } from "../picture"
import type { DrawnFrame, ReadFrame } from "./frame-worker"

/** Reads drawn pictures from top to bottom, in the form that the encoder wants. */
export interface PictureReader {
  /** The picture may be drawn on again once its bytes are there: earlier, the browser would have to copy it first. */
  read(picture: CanvasRenderingContext2D, format: PixelFormat): Promise<Uint8Array>
  /** Takes back what was read, for later frames. */
  reuse(bytes: Uint8Array): void
  close(): void
}

export function pictureReader(plan: ExportPlan): PictureReader {
  return plan.alpha ? SEE_THROUGH : new OpaqueReader(plan)
}

/** Hands each frame to a thread. Its colours are multiplied by their opacity, which changes nothing where all is opaque. */
class OpaqueReader implements PictureReader {
  readonly #thread = new Worker("frame-worker.js")
  readonly #waiting: { resolve(bytes: Uint8Array): void; fail(error: Error): void }[] = []
  readonly #spare: Uint8Array[] = []

  constructor({ width, height }: ExportPlan) {
    this.#thread.onmessage = ({ data }: MessageEvent<ReadFrame>) => {
      const asked = this.#waiting.shift()
      if ("error" in data) asked?.fail(new Error(data.error))
      else asked?.resolve(data)
    }
    this.#thread.onerror = ({ message }) => this.#fail(message || "The thread that reads frames could not start.")
    // The first frame takes ten times as long as any other: this one does so while the encoder starts.
    this.read(newPicture(width, height), "yuv420p").catch(() => {})
  }

  read({ canvas }: CanvasRenderingContext2D, format: PixelFormat): Promise<Uint8Array> {
    const frame = new VideoFrame(canvas, { timestamp: 0 })
    const spare = this.#spare.pop() as DrawnFrame["spare"]
    const order: DrawnFrame = { frame, format, spare }
    this.#thread.postMessage(order, spare ? [frame, spare.buffer] : [frame])
    return new Promise((resolve, fail) => this.#waiting.push({ resolve, fail }))
  }

  reuse(bytes: Uint8Array): void {
    this.#spare.push(bytes)
  }

  close(): void {
    this.#thread.terminate()
    this.#fail("The export has ended.")
  }

  #fail(why: string): void {
    for (const { fail } of this.#waiting.splice(0)) fail(new Error(why))
  }
}

const SEE_THROUGH: PictureReader = {
  async read(picture) {
    const { width, height } = picture.canvas
    return new Uint8Array(picture.getImageData(0, 0, width, height).data.buffer)
  },
  reuse() {},
  close() {},
}

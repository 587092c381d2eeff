import { framesInFlight } from "../../../shared/export/frame-window"
import type { ExportPlan } from "../../../shared/export/plan"
import type { PixelFormat } from "../../../shared/export/planar"
import { Resting } from "../../host/resting"
import { newPicture } from "../picture"
import type { DrawnFrame, ReadFrame } from "./frame-worker"

/** What frames are drawn on, and their way to the encoder. */
export interface PictureReader {
  /** Drawn on in turn: while one is drawn, the others are read and written. */
  readonly pictures: readonly CanvasRenderingContext2D[]
  /**
   * The picture from top to bottom, in the form that the encoder wants. It may be drawn on again once its bytes are there:
   * earlier, the browser would have to copy it first.
   */
  read(picture: CanvasRenderingContext2D, format: PixelFormat): Promise<Uint8Array>
  /** Takes back what was read, for later frames. */
  reuse(bytes: Uint8Array): void
  /** After a whole export it may serve another one. */
  close(isWhole: boolean): void
}

/** That of the last export: one of the same size that follows soon begins with its memory, as new memory is slow. */
const resting = new Resting<OpaqueReader>(1, (reader) => reader.close(false))

export function pictureReader({ width, height, alpha }: ExportPlan): PictureReader {
  if (alpha) return new SeeThroughReader(width, height)
  const known = resting.take((reader) => reader.width === width && reader.height === height)
  resting.clear()
  return known ?? new OpaqueReader(width, height)
}

const newPictures = (width: number, height: number) =>
  Array.from({ length: framesInFlight(width * height * 4) }, () => newPicture(width, height))

/** Hands each frame to a thread. Its colours are multiplied by their opacity, which changes nothing where all is opaque. */
class OpaqueReader implements PictureReader {
  readonly pictures: readonly CanvasRenderingContext2D[]
  readonly #thread = new Worker("frame-worker.js")
  readonly #waiting: { resolve(bytes: Uint8Array): void; fail(error: Error): void }[] = []
  /** Of frames in the format that was read last. */
  #spare: Uint8Array[] = []
  #format: PixelFormat | undefined

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.#thread.onmessage = ({ data }: MessageEvent<ReadFrame>) => {
      const asked = this.#waiting.shift()
      if ("error" in data) asked?.fail(new Error(data.error))
      else asked?.resolve(data)
    }
    this.#thread.onerror = ({ message }) => this.#fail(message || "The thread that reads frames could not start.")
    this.pictures = newPictures(width, height)
    // The first frame takes ten times as long as any other: this one does so while the encoder starts.
    this.read(this.pictures[0]!, "yuv420p").catch(() => {})
  }

  read({ canvas }: CanvasRenderingContext2D, format: PixelFormat): Promise<Uint8Array> {
    if (format !== this.#format) this.#spare = []
    this.#format = format
    const frame = new VideoFrame(canvas, { timestamp: 0 })
    const spare = this.#spare.pop() as DrawnFrame["spare"]
    this.#thread.postMessage({ frame, format, spare } satisfies DrawnFrame, spare ? [frame, spare.buffer] : [frame])
    return new Promise((resolve, fail) => this.#waiting.push({ resolve, fail }))
  }

  reuse(bytes: Uint8Array): void {
    this.#spare.push(bytes)
  }

  close(isWhole: boolean): void {
    if (isWhole) {
      resting.add(this)
      return
    }
    this.#thread.terminate()
    this.#fail("The export has ended.")
  }

  #fail(why: string): void {
    for (const { fail } of this.#waiting.splice(0)) fail(new Error(why))
  }
}

class SeeThroughReader implements PictureReader {
  readonly pictures: readonly CanvasRenderingContext2D[]

  constructor(width: number, height: number) {
    this.pictures = newPictures(width, height)
  }

  async read(picture: CanvasRenderingContext2D): Promise<Uint8Array> {
    const { width, height } = picture.canvas
    return new Uint8Array(picture.getImageData(0, 0, width, height).data.buffer)
  }

  reuse(): void {}
  close(): void {}
}

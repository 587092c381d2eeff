import type { PixelFormat } from "../../../shared/export/planar"
import type { Picture } from "../picture"
import type { DrawnFrame, ReadFrame } from "./frame-worker"

/** Reads one frame after the other off a picture, from top to bottom, in the form that the encoder wants. */
export interface PictureReader {
  /** What the picture shows now; it may be drawn on before that is there. */
  read(): Promise<Uint8Array>
  /** Takes back what was read, for later frames. */
  reuse(bytes: Uint8Array): void
  close(): void
}

export function pictureReader(picture: Picture, isOpaque: boolean, format: PixelFormat): PictureReader {
  return isOpaque ? new OpaqueReader(picture, format) : new SeeThroughReader(picture)
}

/** Hands each frame to a thread. Its colours are multiplied by their opacity, which changes nothing where all is opaque. */
class OpaqueReader implements PictureReader {
  readonly #thread = new Worker("frame-worker.js")
  readonly #waiting: { resolve(bytes: Uint8Array): void; fail(error: Error): void }[] = []
  readonly #spare: Uint8Array[] = []

  constructor(
    private readonly picture: Picture,
    private readonly format: PixelFormat,
  ) {
    this.#thread.onmessage = ({ data }: MessageEvent<ReadFrame>) => {
      const asked = this.#waiting.shift()
      if ("error" in data) asked?.fail(new Error(data.error))
      else asked?.resolve(data)
    }
    this.#thread.onerror = ({ message }) => this.#fail(message || "The thread that reads frames could not start.")
  }

  read(): Promise<Uint8Array> {
    const frame = new VideoFrame(this.picture.canvas, { timestamp: 0 })
    const spare = this.#spare.pop() as DrawnFrame["spare"]
    const order: DrawnFrame = { frame, format: this.format, spare }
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

class SeeThroughReader implements PictureReader {
  constructor(private readonly picture: Picture) {}

  async read(): Promise<Uint8Array> {
    const { width, height } = this.picture.canvas
    return new Uint8Array(this.picture.getImageData(0, 0, width, height).data.buffer)
  }

  reuse(): void {}
  close(): void {}
}

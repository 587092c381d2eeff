import type { SourceFile } from "../sources"
import type { Films } from "./films"
import { DecodedFrames, FfmpegFrames, type Frame, type FrameReader, type FrameRequest } from "./frame-readers"
import type { Pixels } from "./pixels"

/** One clip's picture in exact mode. While a frame is drawn, the next one is on its way. */
export class ClipFrames {
  /** What was last read; a canvas in memory costs a tenth of what the browser takes to draw a decoded frame. */
  picture: OffscreenCanvas | null = null
  #reader: Promise<FrameReader>
  #shown: { request: FrameRequest; name: string } | undefined
  #next: { request: FrameRequest; frame: Promise<Frame> } | undefined
  #spare: Pixels["data"] | undefined
  #isClosed = false

  /** `key` names the clip's reader in the main process, should it need one. */
  constructor(
    private readonly file: SourceFile,
    private readonly films: Films,
    private readonly key: string,
  ) {
    this.#reader = films.open(file).then((film) => (film ? new DecodedFrames(film, file) : new FfmpegFrames(key, file)))
    this.#reader.catch(() => {})
  }

  /** Brings the frame into the picture. One call has to end before the next. */
  async read(request: FrameRequest): Promise<void> {
    if (this.#shown && isSame(this.#shown.request, request)) return
    const next = this.#next
    this.#next = undefined
    const frame = await (next && isSame(next.request, request) ? next.frame : this.#ask(request))
    if (frame.pixels) this.#show(frame.pixels)
    this.#shown = { request, name: frame.name }
    if (!request.fps) return
    const following = { ...request, time: request.time + 1 / request.fps }
    this.#next = { request: following, frame: this.#ask(following) }
    this.#next.frame.catch(() => {})
  }

  close(): void {
    this.#isClosed = true
    this.#reader.then((reader) => reader.close()).catch(() => {})
  }

  async #ask(request: FrameRequest): Promise<Frame> {
    const reader = await this.#reader
    const spare = this.#spare
    this.#spare = undefined
    try {
      return await reader.read(request, this.#shown?.name, spare)
    } catch (error) {
      if (this.#isClosed || reader instanceof FfmpegFrames) throw error
      console.warn(`[media] the browser can't decode ${this.file.abs}, so ffmpeg does:`, error)
      reader.close()
      this.films.giveUp(this.file)
      const instead = new FfmpegFrames(this.key, this.file)
      this.#reader = Promise.resolve(instead)
      return instead.read(request)
    }
  }

  #show({ width, height, data }: Pixels): void {
    if (this.picture?.width !== width || this.picture.height !== height) {
      this.picture = new OffscreenCanvas(width, height)
    }
    const bytes = new Uint8ClampedArray(data.buffer, data.byteOffset, data.byteLength)
    const context = this.picture.getContext("2d", { willReadFrequently: true })!
    context.putImageData(new ImageData(bytes, width, height), 0, 0)
    this.#spare = data
  }
}

/** Times are sums of fractions and rarely meet exactly. */
function isSame(a: FrameRequest, b: FrameRequest): boolean {
  return Math.abs(a.time - b.time) < 1e-6 && a.fps === b.fps && a.halvings === b.halvings
}

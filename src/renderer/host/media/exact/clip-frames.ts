import type { SourceFile } from "../sources"
import type { Films } from "./films"
import type { Frame, FrameRequest } from "./frame-readers"
import { FrameSource, showPixels } from "./frame-source"
import type { Pixels } from "./pixels"

/** One clip's picture in exact mode. While a frame is drawn, the next one is on its way. */
export class ClipFrames {
  /** What was last read. */
  picture: OffscreenCanvas | null = null
  readonly #source: FrameSource
  #shown: { request: FrameRequest; name: string } | undefined
  #next: { request: FrameRequest; frame: Promise<Frame> } | undefined
  #spare: Pixels["data"] | undefined

  /** `key` names the clip's reader in the main process, should it need one. */
  constructor(file: SourceFile, films: Films, key: string) {
    this.#source = new FrameSource(file, films, key)
  }

  /** Brings the frame into the picture. One call has to end before the next. */
  async read(request: FrameRequest): Promise<void> {
    if (this.#shown && isSame(this.#shown.request, request)) return
    const next = this.#next
    this.#next = undefined
    const frame = await (next && isSame(next.request, request) ? next.frame : this.#ask(request))
    if (frame.pixels) {
      this.picture = showPixels(this.picture, frame.pixels)
      this.#spare = frame.pixels.data
    }
    this.#shown = { request, name: frame.name }
    if (!request.fps) return
    const following = { ...request, time: request.time + 1 / request.fps }
    this.#next = { request: following, frame: this.#ask(following) }
    this.#next.frame.catch(() => {})
  }

  close(): void {
    this.#source.close()
  }

  #ask(request: FrameRequest): Promise<Frame> {
    const spare = this.#spare
    this.#spare = undefined
    return this.#source.read(request, this.#shown?.name, spare)
  }
}

/** Times are sums of fractions and rarely meet exactly. */
function isSame(a: FrameRequest, b: FrameRequest): boolean {
  return Math.abs(a.time - b.time) < 1e-6 && a.fps === b.fps && a.halvings === b.halvings
}

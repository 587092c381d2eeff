import type { Props } from "../../../../runtime/scene/node"
import type { GradedFilm } from "../../shaders/processor-grades"
import type { SourceFile } from "../sources"
import type { Films } from "./films"
import type { Frame, FrameRequest } from "./frame-readers"
import { FrameSource, showPixels } from "./frame-source"
import { bytesOf, type Pixels } from "./pixels"

/** One clip's picture in exact mode. While a frame is drawn, the next one is on its way. */
export class ClipFrames implements GradedFilm {
  /** What was last read. */
  picture: OffscreenCanvas | null = null
  readonly #source: FrameSource
  #shown: { request: FrameRequest; frame: Frame } | undefined
  #next: { request: FrameRequest; frame: Promise<Frame> } | undefined
  /** Memory of earlier frames. */
  #spares: Pixels["data"][] = []
  /** What the last frame was graded with, and what the next one probably will be. */
  #grade: string | undefined
  #steadyGrade: string | undefined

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
    this.#show(request, frame)
    if (!request.fps) return
    const following = { ...request, time: request.time + 1 / request.fps }
    this.#next = { request: following, frame: this.#ask(following) }
    this.#next.frame.catch(() => {})
  }

  /** Gives the picture's pixels, and those behind the grade where they are there already. */
  pixelsFor(props: Readonly<Props>): ReturnType<GradedFilm["pixelsFor"]> {
    const grade = JSON.stringify(props)
    this.#steadyGrade = grade === this.#grade ? grade : undefined
    this.#grade = grade
    const { pixels, isOpaque, graded } = this.#shown!.frame
    // A canvas gives back slightly other colours where something shows through them.
    if (!pixels || !isOpaque) return undefined
    return { plain: bytesOf(pixels.data), graded: graded?.grade === grade ? bytesOf(graded.data) : undefined }
  }

  close(): void {
    this.#source.close()
  }

  #show(request: FrameRequest, frame: Frame): void {
    const before = this.#shown?.frame
    if (!frame.pixels) {
      this.#shown = { request, frame: before! }
      return
    }
    this.picture = showPixels(this.picture, frame.pixels)
    this.#shown = { request, frame }
    this.#spares = [before?.pixels, before?.graded].flatMap((made) => made?.data ?? [])
  }

  #ask(request: FrameRequest): Promise<Frame> {
    const spares = this.#spares
    this.#spares = []
    return this.#source.read(request, { shown: this.#shown?.frame.name, spares, grade: this.#steadyGrade })
  }
}

/** Times are sums of fractions and rarely meet exactly. */
function isSame(a: FrameRequest, b: FrameRequest): boolean {
  return Math.abs(a.time - b.time) < 1e-6 && a.fps === b.fps && a.halvings === b.halvings
}

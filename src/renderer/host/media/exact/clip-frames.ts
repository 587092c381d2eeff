import type { Size } from "../../../../runtime/draw/box"
import type { Props } from "../../../../runtime/scene/node"
import type { GradedFilm } from "../../shaders/processor-grades"
import type { SourceFile } from "../sources"
import type { Films } from "./film/films"
import { type Frame, type FrameRequest, LAST_ANSWER, type PageState } from "./frame"
import { FrameSource, showPixels } from "./frame-source"
import { bytesOf, type Pixels } from "./pixels/pixels"

/** So many frames are made ready while one is drawn, and whoever makes them never waits for the next order. */
const AHEAD = 2
/** At first it isn't known whether the next frame is what follows. */
const FIRST_AHEAD = 1

interface Coming {
  request: FrameRequest
  frame: Promise<Frame>
  /** Once it is there. */
  made?: Frame
}

/** One clip's picture in exact mode. While a frame is drawn, the next ones are on their way. */
export class ClipFrames implements GradedFilm {
  #picture: OffscreenCanvas | null
  #isOnPicture = false
  #gradedPicture: OffscreenCanvas | null
  readonly #source: FrameSource
  #shown: { request: FrameRequest; frame: Frame } | undefined
  /** Only good one after the other, as each may tell no more than that it is the same as the last. */
  #coming: Coming[] = []
  /** Memory of earlier frames. */
  #spares: Pixels["data"][] = []

  /**
   * `key` names the clip's reader in the main process, should it need one. The canvases are those of a `closed` clip: new
   * ones take longer to fill.
   */
  constructor(file: SourceFile, films: Films, key: string, closed?: ClipFrames) {
    this.#source = new FrameSource(file, films, key)
    this.#picture = closed ? closed.#picture : null
    this.#gradedPicture = closed ? closed.#gradedPicture : null
  }

  /** What was last read. */
  get picture(): OffscreenCanvas | null {
    const pixels = this.#shown?.frame.pixels
    if (!pixels) return null
    if (!this.#isOnPicture) this.#picture = showPixels(this.#picture, pixels)
    this.#isOnPicture = true
    return this.#picture
  }

  /** What was last read, where it was asked for `alone`. It is good until the next call of `read`. */
  get planes(): Uint8Array | undefined {
    return this.#shown?.frame.planes
  }

  /** Whether this is the picture of what was last read. */
  shows(picture: CanvasImageSource): boolean {
    return this.#isOnPicture && this.#picture === picture
  }

  /** What was last read behind that grade, where it is known already and of that size. */
  graded(props: Readonly<Props>, { width, height }: Size): OffscreenCanvas | undefined {
    const { pixels, isOpaque, graded } = this.#shown?.frame ?? {}
    if (!isOpaque || pixels?.width !== width || pixels.height !== height) return undefined
    if (graded?.grade !== JSON.stringify(props)) return undefined
    this.#gradedPicture = showPixels(this.#gradedPicture, { width, height, data: graded.data }, true)
    return this.#gradedPicture
  }

  /** Has the frame ready. One call has to end before the next. */
  async read(request: FrameRequest): Promise<void> {
    if (this.#shown && isSame(this.#shown.request, request)) return
    const [next, ...later] = this.#coming
    this.#coming = []
    const isNext = next !== undefined && isSame(next.request, request)
    const frame = isNext ? next.frame : this.#ask(request, this.#shown?.frame.name)
    const coming = isNext ? later : []
    // One that changes from frame to frame can't be known ahead.
    const isSteady = !this.#shown || this.#shown.request.grade === request.grade
    while (request.fps && coming.length < (isNext ? AHEAD : FIRST_AHEAD)) {
      const time = request.time + (coming.length + 1) / request.fps
      const following = { ...request, time, grade: isSteady ? request.grade : undefined }
      const next: Coming = { request: following, frame: this.#ask(following, LAST_ANSWER) }
      next.frame.then(
        (frame) => {
          next.made = frame
        },
        () => {},
      )
      coming.push(next)
    }
    this.#show(request, await frame)
    this.#coming = coming
  }

  /** Gives the picture's pixels, and those behind the grade where they are there already. */
  pixelsFor(props: Readonly<Props>): ReturnType<GradedFilm["pixelsFor"]> {
    const { pixels, isOpaque, graded } = this.#shown!.frame
    // A canvas gives back slightly other colours where something shows through them.
    if (!pixels || !isOpaque) return undefined
    return {
      plain: bytesOf(pixels.data),
      graded: graded?.grade === JSON.stringify(props) ? bytesOf(graded.data) : undefined,
    }
  }

  close(): void {
    const frames = [this.#shown?.frame, ...this.#coming.map(({ made }) => made)]
    this.#source.close([...this.#spares, ...frames.flatMap(memoryOf)])
  }

  #show(request: FrameRequest, frame: Frame): void {
    const before = this.#shown?.frame
    if (!frame.pixels && !frame.planes) {
      this.#shown = { request, frame: before! }
      return
    }
    this.#shown = { request, frame }
    this.#isOnPicture = false
    this.#spares = memoryOf(before)
  }

  #ask(request: FrameRequest, shown: PageState["shown"]): Promise<Frame> {
    const spares = this.#spares
    this.#spares = []
    return this.#source.read(request, { shown, spares })
  }
}

const memoryOf = ({ pixels, graded, planes }: Partial<Frame> = {}) =>
  [pixels?.data, graded?.data, planes && new Int32Array(planes.buffer)].filter((memory) => memory !== undefined)

/** The same picture, before any grade. Times are sums of fractions and rarely meet exactly. */
function isSame(a: FrameRequest, b: FrameRequest): boolean {
  return Math.abs(a.time - b.time) < 1e-6 && a.fps === b.fps && a.halvings === b.halvings && !a.alone === !b.alone
}

import { shownFrame } from "../../../../shared/frame-rate"
import type { Films } from "../exact/film/films"
import { FrameSource, showPixels } from "../exact/frame-source"
import type { Pixels } from "../exact/pixels/pixels"
import type { SourceFile } from "../sources"

/** While the film plays, so many frames are read before their time. */
const AHEAD = 4
/** A preview is seldom larger, and each frame has to come here from another thread. */
const LONGEST_SIDE = 1920
/** A picture that is drawn smaller is read smaller once nobody draws it large: posters and checks are drawn small, too. */
const SHRINKS_AFTER_MS = 1000

interface ReadFrame {
  number: number
  time: number
  /** Nothing where it is the frame before. */
  pixels?: Pixels
}

/**
 * A film whose frames are decoded as for an export: what the browser's own player doesn't know, such as a camera's or an
 * editor's, and without a graphics card all that the browser decodes by itself, since to draw from a player takes most of
 * the page's time there.
 */
export class ReadFilm {
  hasFailed = false
  /** The latest frame that is there. */
  picture: OffscreenCanvas | null = null
  readonly #source: FrameSource
  readonly #fps: number
  /** When the film's first frame begins. */
  readonly #first: number
  readonly #leastHalvings: number
  #halvings: number
  /** When it was last drawn as large as it is read. */
  #drawnLargeAt = 0
  /** The frames that are asked for. */
  #now = Number.NaN
  /** Where the film stands still, its frames may lie anywhere between those of its average rate. */
  #time = Number.NaN
  #isPlaying = false
  #shown = Number.NaN
  #shownTime = Number.NaN
  #last = { number: Number.NaN, name: "" }
  /** Those that were read before their time, the earliest first. */
  #waiting: ReadFrame[] = []
  readonly #spares: Pixels["data"][] = []
  #isReading = false
  #isClosed = false

  constructor(
    file: SourceFile,
    films: Films,
    private readonly onFrame: () => void,
  ) {
    const { width = 0, height = 0, fps = 30, firstFrame = 0 } = file.info
    this.#source = new FrameSource(file, films, `preview-${crypto.randomUUID()}`)
    this.#fps = fps
    this.#first = firstFrame
    this.#leastHalvings = Math.max(0, Math.ceil(Math.log2(Math.max(width, height) / LONGEST_SIDE)))
    this.#halvings = this.#leastHalvings
  }

  /** How many seconds the picture is behind the one that was asked for. */
  get late(): number {
    return (this.#now - this.#shown) / this.#fps || 0
  }

  show(time: number, isPlaying: boolean): void {
    const now = shownFrame(time - this.#first, this.#fps)
    if (now < this.#now || now > this.#now + AHEAD) this.#forget()
    this.#now = now
    this.#time = time
    this.#isPlaying = isPlaying
    this.#present()
    if (!this.#isReading && !this.hasFailed) void this.#read()
  }

  /** It is drawn so much smaller now: by half that many times. */
  fit(halvings: number): void {
    const now = performance.now()
    const fitting = Math.max(this.#leastHalvings, halvings)
    if (fitting <= this.#halvings) this.#drawnLargeAt = now
    if (fitting === this.#halvings || now - this.#drawnLargeAt < (fitting > this.#halvings ? SHRINKS_AFTER_MS : 0))
      return
    this.#halvings = fitting
    this.#forget()
    this.#shownTime = Number.NaN
    if (!Number.isNaN(this.#now)) this.show(this.#time, this.#isPlaying)
  }

  close(): void {
    this.#isClosed = true
    this.#source.close()
  }

  #timeOf(number: number): number {
    return this.#first + number / this.#fps
  }

  #forget(): void {
    for (const { pixels } of this.#waiting.splice(0)) this.#reuse(pixels)
    this.#last = { number: Number.NaN, name: "" }
  }

  /** Shows the frame whose time has come. */
  #present(): boolean {
    const due = this.#waiting.findLastIndex(({ number }) => number <= this.#now)
    if (due < 0) return false
    const passed = this.#waiting.splice(0, due + 1)
    this.#shown = passed.at(-1)!.number
    this.#shownTime = passed.at(-1)!.time
    const pixels = passed.findLast(({ pixels }) => pixels)?.pixels
    if (pixels) this.picture = showPixels(this.picture, pixels)
    for (const { pixels } of passed) this.#reuse(pixels)
    return true
  }

  #reuse(pixels: Pixels | undefined): void {
    if (pixels && this.#spares.length < AHEAD) this.#spares.push(pixels.data)
  }

  /** What to read next; nothing while all is there. */
  #wanted(): number | undefined {
    const { number: last } = this.#last
    if (!this.#isPlaying) return this.#shownTime === this.#time ? undefined : this.#now
    // One that is late is passed by.
    if (!(last >= this.#now - 1)) return this.#now
    return last < this.#now + AHEAD ? last + 1 : undefined
  }

  async #read(): Promise<void> {
    this.#isReading = true
    try {
      for (let number = this.#wanted(); number !== undefined && !this.#isClosed; number = this.#wanted()) {
        const halvings = this.#halvings
        const time = this.#isPlaying ? this.#timeOf(number) : this.#time
        const request = { time, fps: this.#isPlaying ? this.#fps : undefined, halvings }
        const before = this.#last
        const { name, pixels } = await this.#source.read(request, {
          shown: before.name,
          spares: this.#spares.splice(-1),
        })
        // The playhead can have jumped meanwhile, or the picture have got another size. A late frame is better than none.
        const isForgotten = before !== this.#last && (!pixels || number > this.#now)
        if (isForgotten || halvings !== this.#halvings) {
          this.#reuse(pixels)
          continue
        }
        this.#last = { number, name }
        this.#waiting.push({ number, time, pixels })
        if (this.#present()) this.onFrame()
      }
    } catch {
      this.hasFailed = !this.#isClosed
      this.onFrame()
    }
    this.#isReading = false
  }
}

import { FRAME_MARGIN } from "../../../../shared/time"
import { ClipFrames } from "../exact/clip-frames"
import type { Films } from "../exact/films"
import type { SourceFile } from "../sources"

/** A preview is seldom larger, and each frame has to come here from another process. */
const LONGEST_SIDE = 1920

/**
 * A film that the browser's own player doesn't know, such as a camera's or an editor's. Its frames are decoded as for an
 * export, one after the other; the preview shows the latest that is there.
 */
export class ReadFilm {
  hasFailed = false
  readonly #frames: ClipFrames
  /** What to show next, once the frame that is being read is there. */
  #wanted: { time: number; fps?: number } | undefined
  #shownTime: number | undefined
  #isReading = false
  #isClosed = false

  constructor(
    private readonly file: SourceFile,
    films: Films,
    private readonly onFrame: () => void,
  ) {
    this.#frames = new ClipFrames(file, films, `preview-${crypto.randomUUID()}`)
  }

  get picture(): CanvasImageSource | null {
    return this.#frames.picture
  }

  show(time: number, isPlaying: boolean): void {
    const { fps = 30 } = this.file.info
    const frameTime = Math.floor((time + FRAME_MARGIN) * fps) / fps
    // Each new frame is drawn, and whoever draws asks again.
    if (frameTime === this.#shownTime) return
    this.#shownTime = frameTime
    this.#wanted = { time: frameTime, fps: isPlaying ? fps : undefined }
    if (!this.#isReading && !this.hasFailed) void this.#read()
  }

  close(): void {
    this.#isClosed = true
    this.#frames.close()
  }

  async #read(): Promise<void> {
    this.#isReading = true
    const { width = 0, height = 0 } = this.file.info
    const halvings = Math.max(0, Math.ceil(Math.log2(Math.max(width, height) / LONGEST_SIDE)))
    try {
      while (this.#wanted && !this.#isClosed) {
        const request = { ...this.#wanted, halvings }
        this.#wanted = undefined
        await this.#frames.read(request)
        this.onFrame()
      }
    } catch {
      this.hasFailed = !this.#isClosed
      this.onFrame()
    }
    this.#isReading = false
  }
}

import pLimit from "p-limit"
import { type FrameFormat, FrameStream } from "./frame-stream"
import { framesAt, HOLD_LAST_FRAME, pictureAt } from "./picture-input"

export interface FrameRequest extends FrameFormat {
  /** The absolute path of the file. */
  path: string
  /** Seconds in the file. */
  time: number
  /** How the picture is scaled. */
  flags?: "area" | "bicubic" | "bilinear"
}

/** Without it a picture that is scaled keeps half of its colour detail, and white gets a tint. */
const ALL_COLOUR = "full_chroma_int"

/** Whoever left a film standing for so long has gone. Each open file holds some 250 MB, and more at 4K. */
export const RESTS_AFTER_MS = 5 * 60_000

/**
 * Reads the frames of one clip, time after time. The next frame costs one decode; only a step back, a jump far ahead, another
 * size or a long rest opens the file again.
 */
export class FrameReader {
  #stream: FrameStream | undefined
  #isClosed = false
  /** What the stream was opened for, and the time of its first frame. */
  #opened = ""
  #start = 0
  /** Counts the frames taken; the last of them is kept for who asks again. */
  #taken = 0
  #last: Buffer | null = null
  #resting: NodeJS.Timeout | undefined
  readonly #inTurn = pLimit(1)

  get pid(): number | undefined {
    return this.#stream?.pid
  }

  get waiting(): number {
    return this.#stream?.waiting ?? 0
  }

  /** The frame on screen at a time, as RGBA; past the end the last one, and null for a file without any. */
  read(request: FrameRequest): Promise<Buffer | null> {
    return this.#inTurn(async () => {
      clearTimeout(this.#resting)
      this.#resting = setTimeout(() => this.#rest(), RESTS_AFTER_MS).unref()
      const { time, fps } = request
      const opened = JSON.stringify({ ...request, time: undefined })
      let index = Math.round((time - this.#start) * fps)
      if (opened !== this.#opened || index < this.#taken - 1 || index > this.#taken + 2 * fps) {
        await this.#open(request)
        this.#opened = opened
        index = 0
      }
      while (this.#taken <= index) {
        const frame = await this.#stream?.next()
        if (!frame) break
        this.#last = frame
        this.#taken++
      }
      return this.#last
    })
  }

  close(): void {
    this.#isClosed = true
    this.#rest()
  }

  #rest(): void {
    clearTimeout(this.#resting)
    // One that is being read takes long.
    if (this.#inTurn.activeCount > 0 && !this.#isClosed) return
    this.#stream?.close()
    this.#stream = undefined
    this.#opened = ""
  }

  async #open({ path, time, fps, width, height, flags = "bicubic" }: FrameRequest): Promise<void> {
    this.#stream?.close()
    this.#stream = undefined
    this.#start = Math.max(0, time)
    this.#taken = 0
    this.#last = null
    const { args, filters, colours } = await pictureAt(path, this.#start)
    if (this.#isClosed) return
    const scale = `scale=${width}:${height}:force_original_aspect_ratio=disable:flags=${flags}+${ALL_COLOUR}`
    const all = [HOLD_LAST_FRAME, ...filters, framesAt(fps), scale, ...colours].join(",")
    const output = ["-fps_mode", "passthrough", "-f", "rawvideo", "-pix_fmt", "rgba", "pipe:1"]
    this.#stream = new FrameStream(path, [...args, "-an", "-sn", "-vf", all, ...output], { fps, width, height })
  }
}

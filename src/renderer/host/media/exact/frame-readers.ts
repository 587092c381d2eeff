// Where frames come from: the browser decodes what it can by itself, at half the price, and ffmpeg all else. Both give
// the frame that is on screen at a time by the same rule.

import type { Size } from "../../../../runtime/draw/box"
import { Failure } from "../../../../shared/failure"
import { bridge } from "../../bridge"
import type { SourceFile } from "../sources"
import type { Film } from "./film"
import type { FilmThread } from "./film-thread"
import type { Pixels } from "./pixels"

export interface FrameRequest {
  /** Seconds of the film. */
  time: number
  /** How many frames a second of the film are asked for when one follows the other; nothing when it stands alone. */
  fps?: number
  /** How often the picture is halved, as it is drawn that small. */
  halvings: number
  /** The values of the `<colorGrade>` that it goes through first, as JSON, where the processor does that. */
  grade?: string
  /** Nothing else is in the picture that it is read for. If it has this size it need not be drawn. */
  alone?: Size
}

/** One that the page shows already comes without its pixels. */
export interface Frame {
  name: string
  pixels?: Pixels
  isOpaque?: boolean
  /** In place of the pixels, for a picture that it is `alone` in: that picture as encoders take it. */
  planes?: Uint8Array<ArrayBuffer>
  graded?: { grade: string; data: Pixels["data"] }
}

/** The frame of the answer before. */
export const LAST_ANSWER = 0

/** What spares a reader work, or the page. */
export interface PageState {
  /** The name of the frame that the page will show when the answer comes. */
  shown?: string | typeof LAST_ANSWER
  /** Memory of earlier frames: to fill fresh memory takes longer than to decode. */
  spares: Pixels["data"][]
}

export interface FrameReader {
  read(request: FrameRequest, page: PageState): Promise<Frame>
  close(spares?: PageState["spares"]): void
}

/** Frames of a film that a thread of this page decodes. */
export class DecodedFrames implements FrameReader {
  #thread: FilmThread | undefined

  constructor(thread: FilmThread, film: Film, { url }: SourceFile) {
    this.#thread = thread
    thread.open({ film, url })
  }

  async read({ time, halvings, grade, alone }: FrameRequest, page: PageState): Promise<Frame> {
    if (!this.#thread) throw new Error("The clip was closed.")
    return this.#thread.read({ ...page, time, halvings, grade, alone })
  }

  close(spares?: PageState["spares"]): void {
    this.#thread?.rest(spares)
    this.#thread = undefined
  }
}

/** Frames that the main process reads with ffmpeg, in the size that is drawn. */
export class FfmpegFrames implements FrameReader {
  /** The reader over there goes on from here at its own steps, and gives only frames that lie on them. */
  #start = Number.NaN
  #format = ""
  readonly #path: string
  readonly #size: { width: number; height: number }

  constructor(
    private readonly key: string,
    { abs, info: { type, width, height } }: SourceFile,
  ) {
    if (type === "remote" || !width || !height) {
      throw new Failure(
        "unsupported",
        `The frames of ${abs} can't be read. Put the film into the project and try again.`,
      )
    }
    this.#path = abs
    this.#size = { width, height }
  }

  async read({ time, fps = 30, halvings }: FrameRequest): Promise<Frame> {
    let { width, height } = this.#size
    for (let i = 0; i < halvings; i++) [width, height] = [(width + 1) >> 1, (height + 1) >> 1]
    const format = `${fps} ${width}x${height}`
    const steps = (time - this.#start) * fps
    if (format !== this.#format || !(Math.abs(steps - Math.round(steps)) < 1e-3)) {
      await this.close()
      this.#start = time
      this.#format = format
    }
    const request = { path: this.#path, time, fps, width, height }
    const reply = await bridge.invoke("media:frame", this.key, request)
    if (!reply) throw new Failure("failed", `There are no frames in ${this.#path}.`)
    const { buffer, byteOffset, length } = reply.data as Uint8Array<ArrayBuffer>
    return {
      name: `${time} ${halvings}`,
      pixels: { width, height, data: new Int32Array(buffer, byteOffset, length / 4) },
    }
  }

  async close(): Promise<void> {
    await bridge.invoke("media:frames-close", this.key).catch(() => {})
  }
}

// Where frames come from: the browser decodes what it can by itself, at half the price, and ffmpeg all else. Both give
// the frame that is on screen at a time by the same rule.

import { Failure } from "../../../../shared/failure"
import { bridge } from "../../bridge"
import type { SourceFile } from "../sources"
import type { Film } from "./film/film"
import type { FilmThread } from "./film/film-thread"
import type { Frame, FrameRequest, PageState } from "./frame"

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

import type { ChildProcess } from "node:child_process"
import { Failure } from "../../../shared/failure"
import { ffmpegPath, lastLines, lastText, spawnFailure, spawnFfmpeg } from "../ffmpeg"

/** How much one reader may hold of frames that nobody has taken yet. */
const READER_BYTES = 64 * 1024 * 1024

export interface FrameFormat {
  fps: number
  width: number
  height: number
}

/** One ffmpeg that decodes frames forward. It works ahead, but only by a second or what memory allows. */
export class FrameStream {
  readonly #child: ChildProcess
  readonly #frameBytes: number
  readonly #limit: number
  readonly #frames: Buffer[] = []
  #next: Buffer
  #filled = 0
  #ended = false
  #failure: Failure | undefined
  #wake = () => {}

  constructor(
    private readonly path: string,
    args: readonly string[],
    { fps, width, height }: FrameFormat,
  ) {
    this.#frameBytes = width * height * 4
    const fitting = Math.max(2, Math.floor(READER_BYTES / this.#frameBytes))
    this.#limit = Math.min(Math.max(1, Math.ceil(fps)), fitting) * this.#frameBytes
    this.#next = Buffer.allocUnsafeSlow(this.#frameBytes)
    this.#child = spawnFfmpeg(["-nostdin", ...args])
    const errors = this.#child.stderr ? lastText(this.#child.stderr, 2000) : () => ""
    this.#child.stdout?.on("data", (chunk: Buffer) => this.#take(chunk))
    this.#child.on("error", (error) => this.#end(spawnFailure(ffmpegPath(), error)))
    this.#child.on("close", (code, signal) => this.#end(code === 0 ? undefined : this.#broken(code, signal, errors())))
  }

  get pid(): number | undefined {
    return this.#child.pid
  }

  /** Bytes that are decoded and not taken. */
  get waiting(): number {
    return this.#frames.length * this.#frameBytes + this.#filled
  }

  /** The next frame, as a buffer of its own; null at the end. Fails where ffmpeg did. */
  async next(): Promise<Buffer | null> {
    while (this.#frames.length === 0 && !this.#ended) {
      await new Promise<void>((wake) => {
        this.#wake = wake
      })
    }
    const frame = this.#frames.shift()
    if (!frame && this.#failure) throw this.#failure
    if (this.waiting <= this.#limit / 2) this.#child.stdout?.resume()
    return frame ?? null
  }

  close(): void {
    this.#child.stdout?.removeAllListeners("data").resume()
    this.#frames.length = 0
    this.#filled = 0
    this.#end()
    this.#child.kill("SIGKILL")
  }

  #take(chunk: Buffer): void {
    for (let at = 0; at < chunk.length; ) {
      const taken = chunk.copy(this.#next, this.#filled, at)
      at += taken
      this.#filled += taken
      if (this.#filled < this.#frameBytes) continue
      this.#frames.push(this.#next)
      this.#next = Buffer.allocUnsafeSlow(this.#frameBytes)
      this.#filled = 0
    }
    if (this.waiting >= this.#limit) this.#child.stdout?.pause()
    if (this.#frames.length > 0) this.#wake()
  }

  #end(failure?: Failure): void {
    if (this.#ended) return
    this.#ended = true
    this.#failure = failure
    this.#wake()
  }

  /** A decoder that broke off must never pass for the end of the file: an export would hold the last frame. */
  #broken(code: number | null, signal: string | null, errors: string): Failure {
    const how = signal ? `was stopped (${signal})` : `exited with code ${code}`
    const why = lastLines(errors, 1)
    return new Failure(
      "failed",
      `Reading frames from ${this.path} failed: ffmpeg ${how}${why && `: ${why}`}. Check that the file plays, or replace it.`,
    )
  }
}

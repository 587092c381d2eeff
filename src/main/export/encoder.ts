import type { ChildProcess } from "node:child_process"
import { constants, setPriority } from "node:os"
import type { Writable } from "node:stream"
import pLimit from "p-limit"
import { ffmpegPath, lastLines, lastText, pour, spawnFailure, spawnFfmpeg } from "../media/ffmpeg"
import { SOUND_PIPE } from "./encoder-args"
import { EncoderFailed } from "./queue/why-failed"

/** Older ffmpegs call it a success when the disk is full at the very end, where they write a file's index. */
const UNFINISHED = /^Error (writing trailer|closing file)/m

/** What the AV1 library says between ffmpeg's errors. */
const NOTES = /^Svt\[info\].*$/gm

/** One ffmpeg that makes a file, of the frames that it is given if it wants any. */
export class Encoder {
  /** Fails with why there is no whole file. */
  readonly ended: Promise<void>
  /** How the program ended: "exit 1". */
  end = "not started"
  readonly #child: ChildProcess
  /** One by one: the pipe would tell of frames that wait together only when the last of them has gone. */
  readonly #inTurn = pLimit(1)

  constructor(args: readonly string[], signal: AbortSignal) {
    this.#child = spawnFfmpeg(args, ["pipe", "ignore", "pipe", "pipe"])
    if (this.#child.pid) giveWay(this.#child.pid)
    const kill = () => this.#child.kill("SIGKILL")
    signal.addEventListener("abort", kill)
    this.ended = this.#end().finally(() => signal.removeEventListener("abort", kill))
    this.ended.catch(() => {})
    // An encoder that has gone tells why by its end, not by a broken pipe.
    this.#child.stdin?.on("error", () => {})
  }

  get pid(): number | undefined {
    return this.#child.pid
  }

  /** Hands over a frame as it is; settles once its memory is free again, or the encoder has ended. */
  write(frame: Uint8Array): Promise<void> {
    return this.#inTurn(async () => {
      const failure = await new Promise((written) => {
        if (this.#child.stdin?.writable) this.#child.stdin.write(frame, written)
        else written(true)
      })
      if (failure) await this.ended.catch(() => {})
    })
  }

  /** Takes the sound at its own pace. Fails where that does. */
  async play(sound: AsyncIterable<Float32Array>): Promise<void> {
    // A program that could not start may have no pipes; why it did not is told by its end.
    const pipe = this.#child.stdio?.[SOUND_PIPE]
    if (pipe) await pour(sound, pipe as Writable)
  }

  /** No more frames come. */
  close(): void {
    this.#child.stdin?.end()
  }

  async #end(): Promise<void> {
    const errors = this.#child.stderr ? lastText(this.#child.stderr, 8000) : () => ""
    const [code, signal] = await new Promise<[number | null, string | null]>((resolve, reject) => {
      this.#child.on("error", (error) => reject(spawnFailure(ffmpegPath(), error)))
      this.#child.on("close", (...end) => resolve(end))
    })
    this.end = ffmpegEnd(code, signal)
    if (code === 0 && !UNFINISHED.test(errors())) return
    throw new EncoderFailed(lastLines(errors().replace(NOTES, ""), 3) || this.end)
  }
}

/** It takes all that the processor has. Who plays a film meanwhile comes first. */
function giveWay(pid: number): void {
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL)
  } catch {
    // It has ended, or the whole app gives way to something else.
  }
}

function ffmpegEnd(code: number | null, signal: string | null): string {
  if (code !== null) return `exit ${code}`
  return signal ? `stopped by ${signal}` : "stopped"
}

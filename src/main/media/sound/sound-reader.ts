import type { ChildProcess } from "node:child_process"
import { extname } from "node:path"
import { Failure } from "../../../shared/failure"
import { SOUND_RATE } from "../../../shared/media/sound-block"
import { ffmpegPath, lastLines, lastText, outputOf, spawnFailure, spawnFfmpeg } from "../ffmpeg"
import { spanArgs } from "./samples"
import { type Tempo, tempo } from "./tempo"

export const MIX_RATE = SOUND_RATE

/** A frame is a sample of the left and one of the right. */
const FRAME_BYTES = 2 * Float32Array.BYTES_PER_ELEMENT

/** Where a seek lands on the very sample; elsewhere a file is decoded from its start. */
const EXACT = [
  ...[".mp4", ".m4a", ".m4v", ".mov", ".3gp", ".ogg", ".oga"],
  ...[".opus", ".wav", ".flac", ".aif", ".aiff", ".caf"],
]

/** A decoder needs this long to settle after a seek. */
const PREROLL_S = 1

/** A change of speed needs this much sound to fall into step. */
const RUN_UP_S = 0.1

/** So much of what was decoded last can be read again. */
export const KEPT_S = 20

export interface SoundSource {
  path: string
  /** How fast the file plays. */
  rate: number
  channels?: number
  /** Which of the file's sound tracks, from 0 on. */
  track?: number
}

export const seeksExactly = (path: string) => EXACT.includes(extname(path).toLowerCase())

/** One ffmpeg that decodes a file's sound forward, in the form that a mix has. */
export class SoundReader {
  readonly #tempo: Tempo
  /** Where in the file the output begins. */
  readonly #start: number
  readonly #child: ChildProcess
  /** Fails with why the sound breaks off. */
  readonly #ended: Promise<void>
  readonly #chunks: AsyncIterator<Buffer>
  /** Asked for ahead: the decoder works while the last one is mixed. */
  #next: Promise<IteratorResult<Buffer>>
  /** The latest bytes, each at its place in the whole modulo the length. */
  readonly #kept: Uint8Array
  #decoded = 0

  /** `start` is the first moment of the file that will be asked for, in seconds; `keptS` is how far back one can read. */
  constructor(
    private readonly source: SoundSource,
    start: number,
    keptS = KEPT_S,
  ) {
    // The decoder is up to a chunk ahead.
    this.#kept = new Uint8Array((keptS + 1) * MIX_RATE * FRAME_BYTES)
    this.#tempo = tempo(source.rate)
    this.#start = this.#tempo.filters.length > 0 ? start - (this.#tempo.early + RUN_UP_S) * source.rate : start
    this.#child = spawnFfmpeg(["-nostdin", ...decoding(source, this.#start, this.#tempo.filters)])
    this.#ended = this.#end()
    this.#ended.catch(() => {})
    this.#chunks = outputOf(this.#child)
    this.#next = this.#chunks.next()
  }

  /** The frame that sounds at a time of the file; it may lie between two. */
  frameAt(seconds: number): number {
    return ((seconds - this.#start) / this.source.rate - this.#tempo.early) * MIX_RATE
  }

  /** The frames from `first` on, which may lie as far back as is kept. What the file lacks is silent. */
  async read(first: number, frames: number): Promise<Float32Array> {
    await this.#decode((first + frames) * FRAME_BYTES)
    const bytes = new Uint8Array(frames * FRAME_BYTES)
    for (let done = 0; done < bytes.length; ) {
      const at = (first * FRAME_BYTES + done) % this.#kept.length
      const part = this.#kept.subarray(at, at + bytes.length - done)
      bytes.set(part, done)
      done += part.length
    }
    return new Float32Array(bytes.buffer)
  }

  close(): void {
    // What nobody reads holds its pipe open for good, and with it all that is kept here.
    this.#child.stdout?.destroy()
    this.#child.kill("SIGKILL")
  }

  async #decode(until: number): Promise<void> {
    while (this.#decoded < until) {
      const { value, done } = await this.#next
      // A decoder that broke off must never pass for the end of the file.
      if (done) await this.#ended
      else this.#next = this.#chunks.next()
      this.#keep(done ? new Uint8Array(Math.min(until - this.#decoded, this.#kept.length)) : value)
    }
  }

  #keep(bytes: Uint8Array): void {
    const at = this.#decoded % this.#kept.length
    const room = this.#kept.length - at
    this.#kept.set(bytes.subarray(0, room), at)
    this.#kept.set(bytes.subarray(room), 0)
    this.#decoded += bytes.length
  }

  async #end(): Promise<void> {
    const errors = this.#child.stderr ? lastText(this.#child.stderr, 2000) : () => ""
    const [code, signal] = await new Promise<[number | null, string | null]>((resolve, reject) => {
      this.#child.on("error", (error) => reject(spawnFailure(ffmpegPath(), error)))
      this.#child.on("close", (...end) => resolve(end))
    })
    if (code === 0) return
    const why = lastLines(errors(), 3) || `ffmpeg ended with ${signal ?? code}`
    throw new Failure(
      "failed",
      `The sound of ${this.source.path} could not be read: ${why}. Check that the file plays, or replace it.`,
    )
  }
}

function decoding({ path, channels, track }: SoundSource, start: number, filters: readonly string[]): string[] {
  const seek = seeksExactly(path) ? Math.max(0, Math.floor(start - PREROLL_S)) : 0
  const from = (start - seek).toFixed(6)
  const chain = [
    // Cut on the file's own timeline, so that sound which begins late keeps its silence.
    `atrim=start=${from}`,
    `asetpts=PTS-${from}/TB`,
    `aresample=${MIX_RATE}:async=1:first_pts=0`,
    // ffmpeg's own way from mono to stereo takes 3 dB off; with whole numbers it would lower surround sound as well.
    channels === 1 ? "pan=stereo|c0=c0|c1=c0" : "aformat=sample_fmts=flt:channel_layouts=stereo",
    ...filters,
  ]
  return [...spanArgs(path, { start: seek, track }), "-af", chain.join(","), "-f", "f32le", "pipe:1"]
}

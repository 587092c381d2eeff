import type { ChildProcess } from "node:child_process"
import { extname } from "node:path"
import { Failure } from "../../../shared/failure"
import { ffmpegPath, lastLines, lastText, outputOf, spawnFailure, spawnFfmpeg } from "../ffmpeg"
import { type Tempo, tempo } from "./tempo"

/** Samples a second of each side. */
export const MIX_RATE = 48_000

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

export interface SoundSource {
  path: string
  /** How fast the file plays. */
  rate: number
  channels?: number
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
  #rest: Uint8Array = new Uint8Array()
  #position = 0

  /** Nothing before `start`, in seconds of the file, may be asked for. */
  constructor(
    private readonly source: SoundSource,
    start: number,
  ) {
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

  /** The frames from `first` on, which never lies before the end of the last ones. What the file lacks is silent. */
  async read(first: number, frames: number): Promise<Float32Array> {
    const samples = new Float32Array(2 * frames)
    await this.#take((first - this.#position) * FRAME_BYTES)
    await this.#take(samples.byteLength, new Uint8Array(samples.buffer))
    this.#position = Math.max(first, this.#position) + frames
    return samples
  }

  close(): void {
    this.#child.kill("SIGKILL")
  }

  async #take(bytes: number, into?: Uint8Array): Promise<void> {
    for (let taken = 0; taken < bytes; ) {
      if (this.#rest.length === 0) {
        const { value, done } = await this.#next
        // A decoder that broke off must never pass for the end of the file.
        if (done) return this.#ended
        this.#rest = value
        this.#next = this.#chunks.next()
      }
      const part = this.#rest.subarray(0, bytes - taken)
      into?.set(part, taken)
      taken += part.length
      this.#rest = this.#rest.subarray(part.length)
    }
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

function decoding({ path, channels }: SoundSource, start: number, filters: readonly string[]): string[] {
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
  return [
    ...(seek > 0 ? ["-ss", String(seek)] : []),
    ...["-i", path, "-map", "0:a:0", "-af", chain.join(",")],
    ...["-f", "f32le", "pipe:1"],
  ]
}

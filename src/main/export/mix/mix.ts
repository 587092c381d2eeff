import type { AudioClip } from "../../../shared/export/plan"
import { MIX_RATE, SoundReader } from "../../media/sound/sound-reader"
import { type ClipJoins, clipJoins } from "./clip-edges"
import { ClipLevel } from "./clip-level"
import { type SoundWalk, soundWalks } from "./walks"

// The sound of a scene, mixed as it is asked for. The encoder, the loudness measure and the mix check all hear this one,
// so what is measured is what is written.

/** What ffmpeg is told of the mix where that is one of its inputs. */
export const MIX_FORMAT = ["-f", "f32le", "-ar", String(MIX_RATE), "-ac", "2"]

/** Frames that are mixed at a time. */
const PIECE = MIX_RATE / 5

/** So many files are opened before they are due. */
const AHEAD = 4

/** Samples of the left and the right in turn, piece by piece. */
export async function* mixSound(
  clips: readonly AudioClip[],
  duration: number,
  signal?: AbortSignal,
): AsyncGenerator<Float32Array> {
  const joins = clipJoins(clips)
  const waiting = soundWalks(clips)
  const open = new Set<OpenWalk>()
  const close = () => {
    for (const walk of open) walk.close()
  }
  signal?.addEventListener("abort", close)
  try {
    const length = Math.round(duration * MIX_RATE)
    for (let start = 0; start < length; start += PIECE) {
      signal?.throwIfAborted()
      const end = Math.min(start + PIECE, length)
      const early = () => [...open].filter(({ first }) => first >= end).length
      while (waiting.length > 0 && early() < AHEAD) open.add(new OpenWalk(waiting.shift()!, joins))
      const mix = new Float32Array(2 * (end - start))
      for (const walk of open) {
        if (walk.first >= end || (await walk.addTo(mix, start))) continue
        walk.close()
        open.delete(walk)
      }
      yield mix
    }
  } finally {
    signal?.removeEventListener("abort", close)
    close()
  }
}

/** The frames that a clip fills. Its end is rounded as the next one's start is, so butted clips meet on one frame. */
export function clipFrames({ at, duration }: Pick<AudioClip, "at" | "duration">): { first: number; end: number } {
  return { first: Math.round(at * MIX_RATE), end: Math.round((at + duration) * MIX_RATE) }
}

interface PlacedClip {
  first: number
  end: number
  /** How much later each of its frames comes in the file's sound than in the mix. */
  shift: number
  level: ClipLevel
}

class OpenWalk {
  /** Frames of the mix. */
  readonly first: number
  readonly #end: number
  readonly #reader: SoundReader
  readonly #clips: PlacedClip[]

  constructor({ clips, start }: SoundWalk<AudioClip>, joins: ReadonlyMap<AudioClip, ClipJoins>) {
    const reader = new SoundReader(clips[0]!, start)
    this.#reader = reader
    this.#clips = clips.map((clip) => {
      const { first, end } = clipFrames(clip)
      const shift = Math.round(reader.frameAt(clip.sourceStart) - clip.at * MIX_RATE)
      return { first, end, shift, level: new ClipLevel(clip, joins.get(clip)!, end - first) }
    })
    this.first = this.#clips[0]!.first
    this.#end = this.#clips.reduce((last, { end }) => Math.max(last, end), 0)
  }

  /** Adds what plays in a piece of the mix. Answers whether more follows. */
  async addTo(mix: Float32Array, start: number): Promise<boolean> {
    const end = start + mix.length / 2
    while (this.#clips[0] && this.#clips[0].end <= start) this.#clips.shift()
    for (const clip of this.#clips) {
      if (clip.first >= end) break
      const from = Math.max(clip.first, start)
      const until = Math.min(clip.end, end)
      if (from >= until) continue
      const sound = await this.#reader.read(from + clip.shift, until - from)
      clip.level.addTo(mix, from - start, sound, from - clip.first)
    }
    return this.#end > end
  }

  close(): void {
    this.#reader.close()
  }
}

import { basename } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { heardPlace } from "../../../shared/media/probe"
import { lastLines } from "../ffmpeg"
import { probe } from "../probe"
import { spanArgs, streamSamples } from "../sound/samples"

// How loud a recording is over time: what two recordings of one event share, whatever their microphones and levels.

/** Values a second; an offset is measured to a fraction of one. */
export const ENVELOPE_RATE = 500

const DECODE_RATE = 8000
const LONGEST = 2 ** 23

/** Takes sound in pieces of any size and keeps one value for each block of samples: the root of their mean square. */
export class EnvelopeBuilder {
  #values = new Float32Array(1024)
  #length = 0
  #squares = 0
  #summed = 0

  constructor(private readonly blockSize: number) {}

  /** How many blocks are whole. */
  get length(): number {
    return this.#length
  }

  push(samples: Float32Array): void {
    for (const sample of samples) {
      this.#squares += sample * sample
      if (++this.#summed < this.blockSize) continue
      if (this.#length === this.#values.length) this.#grow()
      this.#values[this.#length++] = Math.sqrt(this.#squares / this.blockSize)
      this.#squares = 0
      this.#summed = 0
    }
  }

  finish(): Float32Array {
    return this.#values.slice(0, this.#length)
  }

  #grow(): void {
    const larger = new Float32Array(this.#values.length * 2)
    larger.set(this.#values)
    this.#values = larger
  }
}

export async function envelopeOf(path: string): Promise<Float32Array> {
  const name = basename(path)
  const { tracks, duration = 0 } = await probe(path)
  if (!tracks.some(({ type }) => type === "audio")) {
    throw invalidInput(`${name} has no audio track, so syncTo has nothing to compare.`)
  }
  const limitMs = Math.max(120_000, duration * 250)
  const late = new AbortController()
  const timer = setTimeout(
    () => late.abort(new Failure("timeout", `Decoding ${name} took longer than ${Math.round(limitMs / 1000)} s.`)),
    limitMs,
  )
  const envelope = new EnvelopeBuilder(DECODE_RATE / ENVELOPE_RATE)
  const take = (samples: Float32Array) => {
    envelope.push(samples)
    if (envelope.length <= LONGEST) return
    throw invalidInput(`${name} is too long for syncTo, which compares about 4.6 hours at most. Trim the file first.`)
  }
  try {
    // The same filling of gaps as in an export, so that what was measured is what is heard.
    const args = [
      ...spanArgs(path, { track: heardPlace(tracks) }),
      "-af",
      `aresample=${DECODE_RATE}:async=1:first_pts=0`,
    ]
    const { code, stderr } = await streamSamples("f32", 1, args, take, late.signal)
    if (code === 0) return envelope.finish()
    throw new Failure("failed", `ffmpeg could not read the audio of ${name}: ${lastLines(stderr, 1)}`)
  } finally {
    clearTimeout(timer)
  }
}

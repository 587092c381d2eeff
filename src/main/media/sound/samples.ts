import { heardPlace } from "../../../shared/media/probe"
import { ifMissing } from "../../files/if-missing"
import { FROM_FILE_START, type StreamEnd, streamFfmpeg } from "../ffmpeg"
import { probe } from "../probe"

export interface Span {
  /** Seconds in the file. */
  start?: number
  end?: number
}

interface TrackSpan extends Span {
  /** Which of the file's sound tracks, from 0 on. */
  track?: number
}

const UNINDEXED = /\.(m?ts|m2ts|mpe?g|vob)$/i

const ONE_TRACK = /\.(wav|mp3|flac|aac|opus)$/i

/** Which of a file's sound tracks plays. */
export async function trackOf(path: string): Promise<number> {
  if (ONE_TRACK.test(path)) return 0
  return heardPlace((await probe(path).catch(ifMissing(undefined)))?.tracks ?? [])
}

/** A file's sound, or a span of it, as it stands among ffmpeg's arguments. */
export function spanArgs(path: string, span: TrackSpan): string[] {
  const { input, output } = spanParts(path, span)
  return [...input, ...output]
}

/** The same where several files are read: what opens this one, and what an output of it begins with. */
export function spanParts(path: string, { start = 0, end, track = 0 }: TrackSpan, input = 0) {
  return {
    input: [...(UNINDEXED.test(path) ? FROM_FILE_START : []), ...(start > 0 ? ["-ss", String(start)] : []), "-i", path],
    output: [
      ...(end === undefined ? [] : ["-t", String(Math.max(0, end - start))]),
      ...["-map", `${input}:a:${track}`],
    ],
  }
}

const ARRAYS = { s16: Int16Array, f32: Float32Array }

type Samples = { s16: Int16Array; f32: Float32Array }

/**
 * Decodes sound and hands it over as it comes: the samples of all channels in turn, always a whole set of them. `args`
 * hold the file and how it is decoded.
 */
export function streamSamples<F extends keyof Samples>(
  format: F,
  channels: number,
  args: readonly string[],
  take: (samples: Samples[F]) => void,
  signal?: AbortSignal,
): Promise<StreamEnd> {
  const output = ["-ac", String(channels), "-f", `${format}le`, "pipe:1"]
  return streamFfmpeg([...args, ...output], eachSample(format, channels, take), signal)
}

/** Takes samples from bytes that come in pieces. */
export function eachSample<F extends keyof Samples>(format: F, channels: number, take: (samples: Samples[F]) => void) {
  const { BYTES_PER_ELEMENT } = ARRAYS[format]
  const set = BYTES_PER_ELEMENT * channels
  let rest: Uint8Array = new Uint8Array()
  return (chunk: Buffer) => {
    const bytes = rest.length > 0 ? Buffer.concat([rest, chunk]) : chunk
    const whole = bytes.length - (bytes.length % set)
    rest = bytes.subarray(whole)
    // Arrays of samples begin at a multiple of their size.
    const aligned = bytes.byteOffset % BYTES_PER_ELEMENT === 0 ? bytes : new Uint8Array(bytes)
    take(new ARRAYS[format](aligned.buffer as ArrayBuffer, aligned.byteOffset, whole / BYTES_PER_ELEMENT) as Samples[F])
  }
}

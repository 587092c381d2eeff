import type { AudioClip } from "../../../shared/export/plan"
import { Failure } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { lastLines, streamFfmpeg } from "../../media/ffmpeg"
import { MIX_RATE } from "../../media/sound/sound-reader"
import { MIX_FORMAT, mixSound } from "./mix"

// Loudness is measured by ffmpeg's own meter, which tells it at the end of its log.

export interface Levels {
  /** Integrated loudness; null for silence. */
  lufs: number | null
  /** In dBTP. */
  truePeak: number | null
}

const METER_TIMEOUT_MS = 120_000

/** Without this word it tells the level of every tenth of a second. */
export const LOUDNESS_FILTER = "ebur128=framelog=verbose"
const PEAK_FILTER = `${LOUDNESS_FILTER}:peak=true`

/** What the meter says of a mix too quiet to measure. */
const SILENT_LUFS = -70

/** The levels of a mix as it is, without a master. Of one that matters only in some spans nothing else is heard. */
export async function mixLoudness(
  clips: readonly AudioClip[],
  duration: number,
  signal?: AbortSignal,
  spans?: readonly Stretch[],
): Promise<Levels> {
  const until = measuringSignal(duration, signal)
  const mix = mixSound(clips, duration, until)
  return levels(await meterLog(["-af", PEAK_FILTER], until, spans ? cutTo(spans, mix) : mix))
}

/** Seconds of a mix. */
interface Stretch {
  start: number
  end: number
}

/** The meter says nothing of less. */
const SHORTEST_FRAMES = 0.4 * MIX_RATE

/** What plays in these spans, which don't overlap, without the time between them. */
async function* cutTo(spans: readonly Stretch[], mix: AsyncIterable<Float32Array>): AsyncGenerator<Float32Array> {
  let [at, given] = [0, 0]
  for await (const piece of mix) {
    const end = at + piece.length / 2
    for (const span of spans) {
      const first = Math.max(at, Math.round(span.start * MIX_RATE))
      const last = Math.min(end, Math.round(span.end * MIX_RATE))
      if (first >= last) continue
      given += last - first
      yield piece.slice(2 * (first - at), 2 * (last - at))
    }
    at = end
  }
  if (given < SHORTEST_FRAMES) yield new Float32Array(2 * (SHORTEST_FRAMES - given))
}

/** The levels of a file's sound. */
export async function fileLevels(path: string, seconds: number, signal?: AbortSignal): Promise<Levels> {
  const source = ["-i", path, "-map", "0:a:0"]
  return levels(await meterLog([...source, "-af", PEAK_FILTER], measuringSignal(seconds, signal)))
}

/** Ends a measure that is no longer wanted, or that hangs. */
export function measuringSignal(seconds: number, signal?: AbortSignal): AbortSignal {
  const hung = new AbortController()
  const giveUp = () => hung.abort(new Failure("timeout", "ffmpeg took too long to listen to the mix and was stopped"))
  setTimeout(giveUp, METER_TIMEOUT_MS + seconds * 1000).unref()
  return signal ? AbortSignal.any([signal, hung.signal]) : hung.signal
}

/** What ffmpeg says after it has listened to a mix, or to the file that `args` name. */
export async function meterLog(
  args: readonly string[],
  signal: AbortSignal,
  mix?: AsyncIterable<Float32Array>,
  read: (chunk: Buffer) => void = () => {},
): Promise<string> {
  const input = mix ? [...MIX_FORMAT, "-i", "pipe:0"] : []
  // The samples as the meter has them: any others would be made for nobody.
  const output = ["-c:a", "pcm_f64le", "-f", "null", "-"]
  const all = ["-loglevel", "info", "-nostats", ...input, ...args, ...output]
  const { code, stderr } = await streamFfmpeg(all, read, signal, mix)
  if (code !== 0) throw new Failure("failed", `ffmpeg could not measure the loudness: ${lastLines(stderr, 1)}`)
  return stderr
}

/** How loud a mix is as a whole, and at the end of each tenth of a second, over the last four of them. */
export interface Heard {
  lufs: number | null
  tenths: readonly number[]
}

export async function hear(mix: AsyncIterable<Float32Array>, signal: AbortSignal): Promise<Heard> {
  const told: Buffer[] = []
  const args = ["-af", `${LOUDNESS_FILTER}:metadata=1,ametadata=print:key=lavfi.r128.M:file=-`]
  const log = await meterLog(args, signal, mix, (chunk) => void told.push(chunk))
  const tenths = Array.from(
    Buffer.concat(told)
      .toString()
      .matchAll(/r128\.M=(\S+)/g),
    ([, level]) => Number(level),
  )
  return { lufs: audible(parseLoudness(log)), tenths }
}

/** The integrated loudness of a part of a mix, as the meter would tell it of that alone. */
export function lufsBetween({ tenths }: Heard, start: number, end: number): number | null {
  const inside = tenths.slice(Math.ceil(start * 10) + 3, Math.floor(end * 10)).filter((level) => level > SILENT_LUFS)
  if (inside.length === 0) return null
  const gate = mean(inside) - 10
  return round(mean(inside.filter((level) => level > gate)), 1)
}

const mean = (levels: readonly number[]) =>
  10 * Math.log10(levels.reduce((sum, level) => sum + 10 ** (level / 10), 0) / levels.length)

const levels = (log: string): Levels => ({ lufs: audible(parseLoudness(log)), truePeak: parseTruePeak(log) })

/** The integrated loudness in ffmpeg's log: the last one named is that of the whole sound. */
export function parseLoudness(log: string): number | null {
  const found = [...log.matchAll(/^\s*I:\s+(-?\d+(?:\.\d+)?) LUFS/gm)].at(-1)
  return found ? Number(found[1]) : null
}

function parseTruePeak(log: string): number | null {
  const found = [...log.matchAll(/^\s*Peak:\s+(\S+) dBFS/gm)].at(-1)?.[1]
  if (found === undefined) return null
  return found === "-inf" ? Number.NEGATIVE_INFINITY : Number(found)
}

const audible = (lufs: number | null) => (lufs !== null && lufs > SILENT_LUFS ? lufs : null)

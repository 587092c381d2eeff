import type { AudioClip } from "../../../shared/export/plan"
import { Failure } from "../../../shared/failure"
import { lastLines, streamFfmpeg } from "../../media/ffmpeg"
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

/** The levels of a mix as it is, without a master. */
export async function mixLoudness(
  clips: readonly AudioClip[],
  duration: number,
  signal?: AbortSignal,
): Promise<Levels> {
  const until = measuringSignal(duration, signal)
  return levels(await meterLog(["-af", PEAK_FILTER], until, mixSound(clips, duration, until)))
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
): Promise<string> {
  const input = mix ? [...MIX_FORMAT, "-i", "pipe:0"] : []
  const all = ["-loglevel", "info", "-nostats", ...input, ...args, "-f", "null", "-"]
  const { code, stderr } = await streamFfmpeg(all, () => {}, signal, mix)
  if (code !== 0) throw new Failure("failed", `ffmpeg could not measure the loudness: ${lastLines(stderr, 1)}`)
  return stderr
}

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

/** What one of several meters found. Some ffmpegs begin with a summary of nothing, so its last one counts. */
export function namedLoudness(log: string, name: string): number | null {
  const at = log.lastIndexOf(`[ebur128@${name} @`)
  const [summary = ""] = at < 0 ? [] : log.slice(at + 1).split("\n[")
  return audible(parseLoudness(summary))
}

const audible = (lufs: number | null) => (lufs !== null && lufs > SILENT_LUFS ? lufs : null)

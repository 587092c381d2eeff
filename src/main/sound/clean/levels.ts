import { parseLoudness } from "../../export/mix/levels"
import { ffmpegPath, run } from "../../media/ffmpeg"

export interface Levels {
  /** Integrated loudness. */
  lufs: number | null
  /** The level of the quietest stretch, which is what remains between words. */
  noiseFloorDb: number | null
}

const TIMEOUT_MS = 30 * 60_000

const METERS = [
  "pan=stereo|c0=c0|c1=c0",
  "ebur128=framelog=verbose",
  "astats=metadata=0:measure_perchannel=none:measure_overall=Noise_floor",
].join(",")

/** The levels of a sound that ffmpeg's arguments name; nothing of one that can't be read. */
export async function measureLevels(input: readonly string[], signal?: AbortSignal): Promise<Levels> {
  const args = ["-hide_banner", "-nostdin", ...input, "-af", METERS, "-f", "null", "-"]
  const { stderr, code } = await run(ffmpegPath(), args, { signal, timeoutMs: TIMEOUT_MS })
  // A meter that fails still prints a summary, of nothing.
  if (code !== 0) return { lufs: null, noiseFloorDb: null }
  const floor = [...stderr.matchAll(/Noise floor dB: (\S+)/g)].at(-1)?.[1]
  return {
    lufs: parseLoudness(stderr),
    noiseFloorDb: floor === undefined ? null : floor === "-inf" ? -120 : Number(floor),
  }
}

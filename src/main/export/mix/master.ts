import { clamp } from "../../../shared/numbers"
import { MIX_RATE } from "../../media/sound/sound-reader"

/** The limiter works on finer samples than the output has, so that it holds the peaks between those too. */
const LIMITER_RATE = 192_000
const LIMITER_MARGIN_DB = 0.5

/** What brings a mix to its loudness. */
export interface Master {
  gainDb: number
  /** What no peak may pass, in dBTP. */
  ceilingDb: number
  /** How much lower the limiter holds them, for a codec that raises them again. */
  marginDb?: number
}

/** The master as ffmpeg's filters. */
export function masterChain({ gainDb, ceilingDb, marginDb = 0 }: Master): string {
  const limit = clamp(10 ** ((ceilingDb - LIMITER_MARGIN_DB - marginDb) / 20), 0.0625, 1)
  return [
    `volume=${gainDb.toFixed(2)}dB:precision=float`,
    `aresample=${LIMITER_RATE}`,
    `alimiter=limit=${limit.toFixed(5)}:attack=5:release=50:level=0:latency=1`,
    `aresample=${MIX_RATE}`,
    // The limiter looks ahead and leaves the end short by that much.
    "apad",
  ].join(",")
}

import type { SampledFade } from "../../../shared/export/plan"
import { clamp } from "../../../shared/numbers"

/** The share of a clip's level that its fades leave at a second since its start. */
export function fadedTo(fades: readonly SampledFade[], time: number): number {
  let level = 1
  for (const { start, seconds, levels } of fades) {
    const place = clamp((time - start) / seconds, 0, 1) * (levels.length - 1)
    const before = Math.floor(place)
    const [from, to] = [levels[before]!, levels[Math.min(before + 1, levels.length - 1)]!]
    level *= from + (place - before) * (to - from)
  }
  return level
}

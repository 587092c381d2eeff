import { sampleKeys } from "../../../../../runtime/animation/keyframes"
import type { EffectControls } from "../effect-controls"
import type { Row } from "../shown-clip"

/** The row's values along the lane, one for every other pixel, in the units shown. What is no number is a gap. */
export function samplesOf({ laneWidth, localOf }: EffectControls, { param: { track, def } }: Row): number[] {
  if (!track) return []
  const steps = Math.max(8, Math.floor(laneWidth() / 2))
  const [from, to] = [localOf(0), localOf(1)]
  return Array.from({ length: steps + 1 }, (_, i) => {
    const value = sampleKeys(track, from + ((to - from) * i) / steps)
    return typeof value === "number" ? value * (def.factor ?? 1) : Number.NaN
  })
}

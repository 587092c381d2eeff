// The two handles of a clip that fade its sound, and the ramps that show what a fade takes away.

import type { GainFade } from "../../../../runtime/animation/gain"
import { clamp } from "../../../../shared/numbers"
import type { FadePhase } from "../../cuts/sound/fades"
import { type DrawnClip, hasLevelLine, lineY, type Point, volumeBand } from "./volume-line"

export const HANDLE = 8

/** Pieces of a ramp. */
const STEPS = 16

export const fadeAt = ({ fades }: Pick<DrawnClip, "fades">, phase: FadePhase): GainFade | undefined =>
  fades.find(({ isOut }) => isOut === (phase === "out"))

/** Where the sound is whole: behind the fade in, and before the fade out. */
function wholeAt(clip: DrawnClip, phase: FadePhase): number {
  const { start, seconds } = fadeAt(clip, phase) ?? { start: 0, seconds: 0 }
  if (phase === "in") return (start + seconds) * clip.zoom
  return seconds > 0 ? start * clip.zoom : clip.width
}

/** A clip that is too small, or whose lane is too low, has no handles. */
export function hasFadeHandles({ width, bodyH }: Pick<DrawnClip, "width" | "bodyH">): boolean {
  return width > 4 * HANDLE && hasLevelLine(bodyH)
}

/** The handle's top left corner. It sits on the line where the fade ends, and never past the middle of the clip. */
export function handleAt(clip: DrawnClip, phase: FadePhase): { left: number; top: number } {
  const { width } = clip
  const whole = wholeAt(clip, phase)
  const at = phase === "in" ? Math.min(whole, width / 2) : Math.max(whole, width / 2)
  // Right at the corner a fade has taken everything away.
  const onLine = clamp(at, 0.5, width - 0.5)
  return { left: clamp(at - HANDLE / 2, 0, width - HANDLE), top: lineY(clip, onLine) - HANDLE / 2 }
}

/** The outline of what the fade takes off, from the top of the clip down to the line. */
export function rampPoints(clip: DrawnClip, phase: FadePhase): Point[] {
  const whole = wholeAt(clip, phase)
  const [from, to] = phase === "in" ? [0, whole] : [whole, clip.width]
  const length = to - from
  if (length < 1) return []
  const { top } = volumeBand(clip.bodyH)
  const line = Array.from({ length: STEPS + 1 }, (_, i): Point => {
    const x = from + (length * i) / STEPS
    return [x, lineY(clip, x)]
  })
  return [[from, top], ...line, [from + length, top]]
}

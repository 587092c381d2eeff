import { numberOr } from "../../../../../runtime/prop-numbers"
import type { Props } from "../../../../../runtime/scene/node"
import { round } from "../../../../../shared/numbers"

/** A quarter turn on, from -180 up to 180. */
export const quarterTurned = (rotation: number): number => round(((((rotation + 270) % 360) + 360) % 360) - 180)

/** Mirrored along one axis. One scale for both, which wins over the others, can't say that. */
export function flipped({ scale, scaleX, scaleY }: Props, axis: "scaleX" | "scaleY"): Props {
  const scales = { scaleX: numberOr(scale, numberOr(scaleX, 1)), scaleY: numberOr(scale, numberOr(scaleY, 1)) }
  return { ...scales, [axis]: -scales[axis], scale: undefined }
}

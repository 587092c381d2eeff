/*
 * Converts a shadow's two offsets to an angle with a distance, and back.
 */
import { numberOr } from "../../../../../runtime/prop-numbers"
import { round } from "../../../../../shared/numbers"

export interface ShadowPlace {
  /** Degrees clockwise from the right. */
  angle: number
  distance: number
}

export function angleOf(props: Readonly<Record<string, unknown>>): ShadowPlace {
  const [x, y] = [numberOr(props.offsetX, 0), numberOr(props.offsetY, 0)]
  const degrees = (Math.atan2(y, x) * 180) / Math.PI
  // An angle of -90 becomes 270. The second remainder is for 359.7, which rounds to 360 and has to
  // read 0.
  return { angle: Math.round((degrees + 360) % 360) % 360, distance: round(Math.hypot(x, y), 1) }
}

export function offsetsOf({ angle, distance }: ShadowPlace) {
  const radians = (angle * Math.PI) / 180
  // A plain 0 in the source, not -0.
  const along = (share: number) => round(share * distance, 1) + 0
  return { offsetX: along(Math.cos(radians)), offsetY: along(Math.sin(radians)) }
}

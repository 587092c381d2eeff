import { numberOr } from "../../../../runtime/prop-numbers"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { NumberField } from "../../ui/fields/number-field"
import { useProperties } from "../properties"

/** A shadow's direction and distance, which the source has as two offsets. */
export function ShadowAngle(props: { node: SceneNode }) {
  const { live, project, write } = useProperties()
  let last: ShadowPlace | undefined

  /** Offsets are rounded: read back at each step of a drag, the shadow would creep towards its element. */
  function shown(): ShadowPlace {
    const { offsetX, offsetY } = live(props.node)
    const written = last && offsetsOf(last)
    return written?.offsetX === offsetX && written?.offsetY === offsetY ? last! : angleOf({ offsetX, offsetY })
  }

  function set(next: Partial<ShadowPlace>): void {
    last = { ...shown(), ...next }
    write(project.propEdits(props.node, offsetsOf(last)))
  }

  return (
    <>
      <NumberField label="Angle" value={shown().angle} unit="°" onChange={(angle = 0) => set({ angle })} />
      <NumberField label="Distance" value={shown().distance} min={0} onChange={(distance = 0) => set({ distance })} />
    </>
  )
}

interface ShadowPlace {
  /** Degrees clockwise from the right. */
  angle: number
  distance: number
}

export function angleOf(props: Readonly<Record<string, unknown>>): ShadowPlace {
  const [x, y] = [numberOr(props.offsetX, 0), numberOr(props.offsetY, 0)]
  const degrees = (Math.atan2(y, x) * 180) / Math.PI
  return { angle: Math.round((degrees + 360) % 360) % 360, distance: round(Math.hypot(x, y), 1) }
}

export function offsetsOf({ angle, distance }: ShadowPlace) {
  const radians = (angle * Math.PI) / 180
  // A plain 0 in the source, not -0.
  const along = (share: number) => round(share * distance, 1) + 0
  return { offsetX: along(Math.cos(radians)), offsetY: along(Math.sin(radians)) }
}

import type { SceneNode } from "../../../../../runtime/scene/node"
import { NumberField } from "../../../ui/fields/numbers/number-field"
import { useProperties } from "../../properties"
import { angleOf, offsetsOf, type ShadowPlace } from "./shadow-place"

/** A shadow's direction and distance, which the source has as two offsets. */
export function ShadowAngle(props: { node: SceneNode }) {
  const { live, project, write } = useProperties()
  let last: ShadowPlace | undefined

  /** Offsets are rounded: read back at each step of a drag, the shadow would creep towards its element. */
  function shown(): ShadowPlace {
    const { offsetX, offsetY } = live(props.node)
    const written = last && offsetsOf(last)
    const isLast = written?.offsetX === offsetX && written?.offsetY === offsetY
    return last && isLast ? last : angleOf({ offsetX, offsetY })
  }

  function set(next: Partial<ShadowPlace>): void {
    last = { ...shown(), ...next }
    write(project.edits.propEdits(props.node, offsetsOf(last)))
  }

  return (
    <>
      <NumberField label="Angle" value={shown().angle} unit="°" onChange={(angle = 0) => set({ angle })} />
      <NumberField label="Distance" value={shown().distance} min={0} onChange={(distance = 0) => set({ distance })} />
    </>
  )
}

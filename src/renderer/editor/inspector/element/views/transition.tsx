/*
 * Edits a clip's transition, which is stored as one record. Each field therefore writes the whole
 * record again, with its own part changed and the others copied from what is written.
 */
import type { SceneNode } from "../../../../../runtime/scene/node"
import { isRecord } from "../../../../../shared/is-record"
import { TRANSITION_NAMES } from "../../../elements/effects/effect-types"
import { NumberField } from "../../../ui/fields/numbers/number-field"
import { SelectField } from "../../../ui/fields/select-field"
import { useProperties } from "../../properties"
import { data } from "../../props/prop"
import { Wide } from "../../section"

const TRANSITION = data("transition", "Transition")
const TYPES = Object.entries(TRANSITION_NAMES).map(([value, label]) => ({ value, label }))

/** How a clip of a sequence gives way to the next one: one record, whose fields are set one by one. */
export function TransitionFields(props: { node: SceneNode }) {
  const { own, set } = useProperties()
  // Anything but a record reads as an empty one, so the fields can be spread and read without a
  // check.
  const written = (): Record<string, unknown> => {
    const value = own(props.node).transition
    return isRecord(value) ? value : {}
  }
  const write = (record: Record<string, unknown> | undefined) => set(props.node, TRANSITION, record)
  return (
    <>
      <Wide>
        <SelectField
          label="Type"
          value={written().type as string | undefined}
          options={TYPES}
          none="None"
          onChange={(type) => write(type ? { ...written(), type } : undefined)}
        />
      </Wide>
      <NumberField
        label="Dur"
        value={written().duration}
        step={0.1}
        min={0}
        unit="s"
        placeholder={written().type ? "1" : undefined}
        onChange={(duration) => write(withDuration(written(), duration))}
      />
    </>
  )
}

/**
 * Sets the duration, or takes it out when the field is emptied. A duration needs a type beside it,
 * so an empty record with 2 becomes a dissolve of 2, while a type that is already there wins over
 * that default.
 */
function withDuration({ duration: _, ...others }: Record<string, unknown>, duration: number | undefined) {
  const record = { type: "dissolve", ...others }
  return duration === undefined ? record : { ...record, duration }
}

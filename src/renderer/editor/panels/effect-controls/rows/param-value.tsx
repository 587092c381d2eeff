/*
 * Shows a parameter's value at the playhead in a field that suits its kind, and writes changes
 * back through a gesture. Each field begins one with beginValue, sends it values while the user
 * works, and ends it with done or cancel. Number fields convert between shown and stored units on
 * the way, and a choice is set in a single step.
 */
import { Match, Switch } from "solid-js"
import { keyframed } from "../../../../../runtime/animation/keyframes"
import { round } from "../../../../../shared/numbers"
import { beginValues } from "../../../actions/selection/begin-values"
import { shownNumber } from "../../../elements/params/param"
import { writtenProps } from "../../../elements/params/prop-rules"
import { optionLabel } from "../../../elements/words"
import type { Param } from "../../../lanes/keyframes/param-edits"
import { ColorSwatch } from "../../../ui/fields/colors/color-swatch"
import { swatchHex } from "../../../ui/fields/colors/swatch"
import { HotNumber } from "../../../ui/fields/numbers/hot-number"
import { FieldGestures } from "../../../ui/fields/numbers/number-field"
import { setOnce, type ValueGesture } from "../../../ui/fields/value-gesture"
import { Select } from "../../../ui/menu/select"
import type { EffectControls } from "../effect-controls"
import { valueAt } from "../shown-clip"
import styles from "./rows.module.css"

interface ParamValueProps {
  panel: EffectControls
  param: Param
}

/** A parameter's value as the picture has it at the playhead, to be changed there. */
export function ParamValue(props: ParamValueProps) {
  // A kind other than these three shows no field.
  return (
    <Switch>
      <Match when={props.param.def.kind === "number"}>
        <NumberValue {...props} />
      </Match>
      <Match when={props.param.def.kind === "color"}>
        <ColorValue {...props} />
      </Match>
      <Match when={props.param.def.kind === "select"}>
        <SelectValue {...props} />
      </Match>
    </Switch>
  )
}

/**
 * Opens a gesture on the parameter's owner, labelled after the parameter. The rest of what
 * beginValues returns, such as done and cancel, is passed on unchanged; only set is wrapped.
 */
function beginValue({ panel, param: { owner, def } }: ParamValueProps): ValueGesture<unknown> {
  const { set, ...end } = beginValues(panel.project, panel.shown()!.clip, owner, `Set ${def.label}`)
  // The owner's values at the playhead, copied once at the start. Each set in the gesture builds
  // on this copy and not on what an earlier set has written, so a long drag does not pile up
  // changes.
  const before = { ...keyframed(owner, panel.at().local) }
  return { ...end, set: (value) => set(writtenProps(def, def.prop, value, before)) }
}

function NumberValue(props: ParamValueProps) {
  const def = () => props.param.def
  function begin(): ValueGesture<number> {
    const { set, ...end } = beginValue(props)
    const { factor = 1 } = def()
    // Back from the shown number to the stored one: with a factor of 100, a shown 12.5 is stored
    // as 0.125. Rounding to five decimals drops the noise of the division. Without a factor the
    // number is only rounded.
    return { ...end, set: (shown) => set(round(shown / factor, 5)) }
  }
  return (
    <HotNumber
      label={def().label}
      value={shownNumber(def(), valueAt(props.param, props.panel.at))}
      begin={begin}
      decimals={def().decimals}
      unit={def().unit}
      step={def().step}
      min={def().min}
      max={def().max}
    />
  )
}

function ColorValue(props: ParamValueProps) {
  // The swatch reports its start and end through the provider but its colours through onChange, so
  // the open gesture is kept here for both. A colour that arrives before any begin is ignored.
  let gesture: ValueGesture<unknown> | undefined
  const gestures = {
    begin() {
      gesture = beginValue(props)
    },
    commit: () => gesture?.done(),
    cancel: () => gesture?.cancel(),
  }
  return (
    <FieldGestures.Provider value={gestures}>
      <ColorSwatch
        label={props.param.def.label}
        color={swatchHex(valueAt(props.param, props.panel.at))}
        onChange={(color) => gesture?.set(color)}
      />
    </FieldGestures.Provider>
  )
}

/**
 * The definition must carry options, which are read without a check.
 */
function SelectValue(props: ParamValueProps) {
  const def = () => props.param.def
  // Choosing the fallback passes on undefined instead of the value itself; valueAt gives the
  // fallback wherever it reads nothing.
  const choose = (value: string) => setOnce(() => beginValue(props), value === def().fallback ? undefined : value)
  return (
    <Select
      class={styles.select}
      title={def().label}
      value={String(valueAt(props.param, props.panel.at))}
      options={def().options!.map((value) => ({ value, label: optionLabel(value) }))}
      onChange={choose}
    />
  )
}

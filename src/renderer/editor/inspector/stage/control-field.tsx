/*
 * Shows a constant of the source in the control that fits its type, with a text area for types
 * that no branch takes. The value comes from the running picture where it has one, and changes are
 * written as edits of the variable. Sliding and trying out fonts each span many changes, so both
 * hold an open gesture: a slide is committed at its end, while a font trial is cancelled before
 * the choice is kept or dropped.
 */
import { Match, onCleanup, Switch } from "solid-js"
import type { Edit } from "../../../../shared/source/edits"
import type { InspectControl } from "../../../../shared/source/inspect-control"
import type { Gesture } from "../../project/edits/gesture"
import { Checkbox } from "../../ui/fields/checkbox"
import { ColorField } from "../../ui/fields/colors/color-field"
import { Field } from "../../ui/fields/field"
import { NumberField } from "../../ui/fields/numbers/number-field"
import { Slider } from "../../ui/fields/numbers/slider"
import { SelectField } from "../../ui/fields/select-field"
import { TextArea } from "../../ui/fields/text/text-area"
import { FontField } from "../fonts/font-field"
import { useProperties } from "../properties"
import styles from "./control-field.module.css"

/** The control that a constant of the source asks for. What is emptied stays as it was: a constant always has a value. */
export function ControlField(props: { control: InspectControl }) {
  const { project, write, gestures } = useProperties()
  // Read once, so an instance belongs to one control for its whole life.
  const { control } = props
  const { label, type, min, max, step, options = [] } = control
  // A slider needs both limits. A number with one or none gets the plain field.
  const isRange = type === "number" && min !== undefined && max !== undefined
  const value = () => {
    // The mounted picture keeps a signal for each key, and reading it here makes the field follow.
    // Before there is a mount or an entry, the value from the source stands in.
    const live = project.picture.mount()?.host.inspect.get(control.key)
    return live ? live[0]() : control.value
  }
  const editsOf = (next: unknown): Edit[] => [{ kind: "variable", file: control.file, name: control.name, value: next }]
  // Only undefined is held back; 0, false and an empty string are written.
  const set = (next: unknown) => next !== undefined && write(editsOf(next))

  let isSliding = false
  // The first movement opens the gesture and the later ones write into it. Beginning at each would
  // leave gestures open that nobody commits.
  function slide(next: number): void {
    if (!isSliding) gestures.begin()
    isSliding = true
    set(next)
  }
  // Also runs on cleanup, where the flag keeps it from committing a gesture that was never begun.
  function endSliding(): void {
    if (isSliding) gestures.commit()
    isSliding = false
  }

  let trial: Gesture | undefined
  // The first family begins a trial and the next ones change that same trial. Null cancels it and
  // forgets it, so a later preview begins a fresh one.
  function preview(family: string | null): void {
    if (family === null) trial?.cancel()
    else {
      trial ??= project.edits.begin()
      trial.change(editsOf(family))
      return
    }
    trial = undefined
  }
  // If the field goes away halfway, a slide is kept and a font that was only being tried is taken
  // back.
  onCleanup(() => {
    endSliding()
    preview(null)
  })

  // The range comes before the plain number because the first match wins and a range satisfies
  // both. Without a step it moves by a hundredth of its width: 0.5 between 0 and 50.
  return (
    <Switch
      fallback={
        <div class={styles.text}>
          <span>{label}</span>
          <TextArea label={label} value={String(value())} rows={2} onChange={set} />
        </div>
      }
    >
      <Match when={isRange}>
        <Field label={label}>
          <Slider
            label={label}
            value={Number(value())}
            min={min!}
            max={max!}
            step={step ?? (max! - min!) / 100}
            onInput={slide}
            onChange={endSliding}
          />
          <output class={styles.value}>{String(value())}</output>
        </Field>
      </Match>
      <Match when={type === "number"}>
        <NumberField label={label} value={value()} step={step} onChange={set} />
      </Match>
      <Match when={type === "color"}>
        <ColorField label={label} value={value()} onChange={set} />
      </Match>
      <Match when={type === "boolean"}>
        <Checkbox checked={Boolean(value())} onChange={set}>
          {label}
        </Checkbox>
      </Match>
      <Match when={type === "select"}>
        <SelectField
          label={label}
          value={String(value())}
          options={options.map((option) => ({ value: option, label: option }))}
          onChange={set}
        />
      </Match>
      <Match when={type === "font"}>
        <FontField
          label={label}
          family={(value() as string) || undefined}
          onPreview={preview}
          onCommit={(family) => family !== undefined && void project.edits.setInspect(control.key, family)}
        />
      </Match>
    </Switch>
  )
}

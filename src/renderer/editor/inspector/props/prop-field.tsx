import { createMemo, Match, Show, Switch } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { Checkbox } from "../../ui/fields/checkbox"
import { ColorField } from "../../ui/fields/color-field"
import { Field } from "../../ui/fields/field"
import { NumberField } from "../../ui/fields/number-field"
import { SelectField } from "../../ui/fields/select-field"
import { SrcField } from "../../ui/fields/src-field"
import { TextArea } from "../../ui/fields/text-area"
import { TextField } from "../../ui/fields/text-field"
import { notify } from "../../ui/toast"
import { useProperties } from "../properties"
import { Wide } from "../section"
import { type Prop, usualOf } from "./prop"

/** One prop of one element, in the control that its table names. */
export function PropField(props: { node: SceneNode; prop: Prop }) {
  return (
    <Show when={WIDE.has(props.prop.control)} fallback={<Control {...props} />}>
      <Wide>
        <Control {...props} />
      </Wide>
    </Show>
  )
}

const WIDE: ReadonlySet<Prop["control"]> = new Set(["color", "choice", "text", "lines", "src", "data"])

function Control(props: { node: SceneNode; prop: Prop }) {
  const panel = useProperties()
  const { prop } = props
  const value = createMemo(() => panel.shown(props.node, prop))
  const set = (next: unknown) => panel.set(props.node, prop, next)
  const usual = () => {
    panel.live(props.node)
    panel.project.timing()
    return usualOf(prop, props.node, panel.project)
  }
  const placeholder = () => prop.placeholder ?? (usual() === undefined ? undefined : String(usual()))
  const keys = () => (canHaveKeys(props.node, prop) ? panel.keysOf(props.node, prop) : undefined)
  const text = () => value() as string | undefined
  /** What somebody wrote by hand is among the choices as long as it holds. */
  const offered = () => {
    const written = text()
    const isKnown = written === undefined || prop.options!.some((option) => option.value === written)
    return isKnown ? prop.options! : [...prop.options!, { value: written, label: written }]
  }
  const oneFrame = () => 1 / panel.project.fps()

  return (
    <Switch>
      <Match when={prop.control === "number" || prop.control === "time"}>
        <NumberField
          label={prop.label}
          value={value()}
          onChange={set}
          step={prop.step ?? (prop.control === "time" ? oneFrame() : 1)}
          min={prop.min}
          max={prop.max}
          unit={prop.unit}
          placeholder={placeholder()}
          keyCtl={keys()}
        />
      </Match>
      <Match when={prop.control === "percent"}>
        <NumberField
          label={prop.label}
          value={inPercent(value())}
          onChange={(next) => set(next ? Math.round(next * 10) / 1000 : undefined)}
          step={0.5}
          min={0}
          max={100}
          unit="%"
          placeholder="0"
          keyCtl={keys()}
        />
      </Match>
      <Match when={prop.control === "color"}>
        <ColorField label={prop.label} value={value()} onChange={set} placeholder={placeholder()} keyCtl={keys()} />
      </Match>
      <Match when={prop.control === "choice"}>
        <SelectField
          label={prop.label}
          value={text()}
          options={offered()}
          fallback={usual() as string}
          onChange={set}
        />
      </Match>
      <Match when={prop.control === "flag"}>
        <Checkbox
          checked={Boolean(value() ?? usual())}
          onChange={(isOn) => set(isOn === Boolean(usual()) ? undefined : isOn)}
        >
          {prop.label}
        </Checkbox>
      </Match>
      <Match when={prop.control === "text"}>
        <TextField label={prop.label} value={text()} onChange={set} placeholder={placeholder()} />
      </Match>
      <Match when={prop.control === "lines"}>
        <TextArea label={prop.label} value={text() ?? ""} rows={6} isCode onChange={(next) => set(next || undefined)} />
      </Match>
      <Match when={prop.control === "src"}>
        <SrcField
          label={prop.label}
          tag={props.node.tag}
          value={text()}
          files={panel.project.library.assets()}
          onChange={set}
          placeholder={placeholder()}
        />
      </Match>
      <Match when={prop.control === "data"}>
        <DataField prop={prop} value={value()} onChange={set} />
      </Match>
    </Switch>
  )
}

/** A frame stays as it is while its scene plays. */
const canHaveKeys = ({ tag }: SceneNode, prop: Prop) => prop.isAnimated && tag !== "scene"

/** A list or a record, typed as the source has it. */
function DataField(props: { prop: Prop; value: unknown; onChange: (value: unknown) => void }) {
  const written = () => (props.value === undefined ? undefined : JSON.stringify(props.value))

  function set(text: string | undefined): void {
    if (!text?.trim()) {
      props.onChange(undefined)
      return
    }
    try {
      props.onChange(JSON.parse(text))
    } catch {
      notify(`${props.prop.label} is written like ${props.prop.placeholder}`, "error")
    }
  }

  return (
    <Field label={props.prop.label}>
      <TextArea
        label={props.prop.label}
        value={written() ?? ""}
        rows={1}
        isCode
        onChange={set}
        placeholder={props.prop.placeholder}
      />
    </Field>
  )
}

const inPercent = (share: unknown) => (typeof share === "number" ? round(share * 100, 1) : share)

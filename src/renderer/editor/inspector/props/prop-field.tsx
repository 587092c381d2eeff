/*
 * Draws one prop of the shown element as a labelled control. `PropField` has `createField` gather
 * readers and a setter for the prop, and the prop's control kind then picks the renderer from
 * `CONTROLS`. Values travel down as functions, so that Solid tracks them where they are read, and
 * changes go back through `panel.set` for the element of that moment. Both contexts, Properties
 * and the shown element, have to be provided around it. An emptied control mostly hands on
 * undefined, the same value that stands for a source that says nothing.
 */
import { createMemo, type JSX } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import type { EditorProject } from "../../project/editor-project"
import { Checkbox } from "../../ui/fields/checkbox"
import { ColorField } from "../../ui/fields/colors/color-field"
import { Field } from "../../ui/fields/field"
import type { KeyCtl } from "../../ui/fields/key-toggle"
import { NumberField } from "../../ui/fields/numbers/number-field"
import { SelectField } from "../../ui/fields/select-field"
import { SrcField } from "../../ui/fields/src-field"
import { TextArea } from "../../ui/fields/text/text-area"
import { TextField } from "../../ui/fields/text/text-field"
import type { SelectOption } from "../../ui/menu/select"
import { notify } from "../../ui/toast"
import { useProperties, valueIn } from "../properties"
import { Wide } from "../section"
import { type Prop, stepOf, usualOf } from "./prop"
import { useShownElement } from "./shown-element"

/** One prop of the element around it, in the control that its table names. */
export function PropField({ prop }: { prop: Prop }) {
  // The renderer is picked once, as the component is created, so another prop needs another
  // `PropField`.
  const control = CONTROLS[prop.control](createField(prop))
  return WIDE.has(prop.control) ? <Wide>{control}</Wide> : control
}

/**
 * Number, time, percent and flag are left out and take half a row.
 */
const WIDE: ReadonlySet<Prop["control"]> = new Set(["color", "choice", "text", "lines", "src", "list", "data"])

/** What a control shows of its prop, and how it sets it. */
interface FieldState {
  prop: Prop
  project: EditorProject
  node: () => SceneNode
  value: () => unknown
  text: () => string | undefined
  /** What counts while the source says nothing. */
  usual: () => unknown
  placeholder: () => string | undefined
  keys?: KeyCtl
  set: (value: unknown) => void
}

function createField(prop: Prop): FieldState {
  const panel = useProperties()
  const { node, props, keys } = useShownElement()
  const value = () => valueIn(props, prop)
  const usual = createUsual(prop)
  return {
    prop,
    project: panel.project,
    node,
    value,
    // A cast and no conversion: a number in the source reaches the text controls as a number.
    text: () => value() as string | undefined,
    usual,
    // The prop's own placeholder wins. The check for undefined keeps the word "undefined" out of
    // the field, while a usual 0 or false still shows as "0" or "false".
    placeholder: () => prop.placeholder ?? (usual() === undefined ? undefined : String(usual())),
    keys: canHaveKeys(node(), prop)
      ? {
          // A getter, so that the keyframe state is read, and tracked, by whoever asks for it. A
          // plain field would keep the state from when the control was created.
          get state() {
            return keys[prop.name] ?? "none"
          },
          toggle: () => panel.toggleKey(node(), prop),
        }
      : undefined,
    // The node is asked for at the time of the change, as the fields stay while the element behind
    // them changes.
    set: (next) => panel.set(node(), prop, next),
  }
}

const CONTROLS: Record<Prop["control"], (field: FieldState) => JSX.Element> = {
  number: plainNumber,
  time: plainNumber,
  // The source has a share and the field a percentage, kept to a tenth: 45.5 becomes 455 / 1000 =
  // 0.455. An emptied field counts as 0, and 0 turns into undefined, as does 0.04, which rounds to
  // 0.
  percent: ({ prop, value, keys, set }) => (
    <NumberField
      label={prop.label}
      value={inPercent(value())}
      onChange={(next = 0) => set(Math.round(next * 10) / 1000 || undefined)}
      step={0.5}
      min={0}
      max={100}
      unit="%"
      placeholder="0"
      keyCtl={keys}
    />
  ),
  color: ({ prop, value, placeholder, keys, set }) => (
    <ColorField label={prop.label} value={value()} onChange={set} placeholder={placeholder()} keyCtl={keys} />
  ),
  // Needs `options`, which the `choice` maker fills in.
  choice: ({ prop, text, usual, set }) => (
    <SelectField
      label={prop.label}
      value={text()}
      options={offered(prop.options!, text())}
      fallback={usual() as string}
      onChange={set}
    />
  ),
  // Only a departure from the usual is written. With a usual of true, ticking hands on undefined
  // and unticking hands on false.
  flag: ({ prop, value, usual, set }) => (
    <Checkbox
      checked={Boolean(value() ?? usual())}
      onChange={(isOn) => set(isOn === Boolean(usual()) ? undefined : isOn)}
    >
      {prop.label}
    </Checkbox>
  ),
  text: ({ prop, text, placeholder, set }) => (
    <TextField label={prop.label} value={text()} onChange={set} placeholder={placeholder()} />
  ),
  lines: ({ prop, text, set }) => (
    <TextArea label={prop.label} value={text() ?? ""} rows={6} isCode onChange={(next) => set(next || undefined)} />
  ),
  src: ({ prop, project, node, text, placeholder, set }) => (
    <SrcField
      label={prop.label}
      tag={node().tag}
      value={text()}
      files={project.libraries.own.assets()}
      onChange={set}
      placeholder={placeholder()}
    />
  ),
  // Joined with commas so that `listOf` can take it apart again: [10, "red"] shows as "10, red".
  list: ({ prop, value, placeholder, set }) => (
    <TextField
      label={prop.label}
      value={Array.isArray(value()) ? (value() as unknown[]).join(", ") : undefined}
      onChange={(typed) => set(listOf(typed))}
      placeholder={placeholder()}
    />
  ),
  data: ({ prop, value, set }) => <DataField prop={prop} value={value()} onChange={set} />,
}

/**
 * Serves times as well; `stepOf` then makes one step a single frame, 0.04 at 25 frames a second,
 * unless the prop names a step.
 */
function plainNumber({ prop, project, node, value, placeholder, keys, set }: FieldState) {
  return (
    <NumberField
      label={prop.label}
      value={value()}
      onChange={set}
      step={stepOf(prop, node(), project.picture)}
      min={prop.min}
      max={prop.max}
      unit={prop.unit}
      placeholder={placeholder()}
      keyCtl={keys}
    />
  )
}

/** What somebody wrote by hand is among the choices as long as it holds. */
function offered(options: readonly SelectOption[], written: string | undefined): readonly SelectOption[] {
  // A written word that the options lack is added at their end, with itself as the label; with
  // nothing written the list is handed on as it is.
  const isKnown = written === undefined || options.some(({ value }) => value === written)
  return isKnown ? options : [...options, { value: written, label: written }]
}

/** What counts while the source says nothing; where that is up to the element, it is looked up again as that changes. */
function createUsual(prop: Prop): () => unknown {
  const { own, project } = useProperties()
  const { node } = useShownElement()
  // A constant needs no memo, and a plain function spares one for each such field.
  if (typeof prop.usual !== "function") return () => prop.usual
  return createMemo(() => {
    // The results of these two calls are dropped. They are read for the subscription alone, so
    // that the memo runs again when the element's own props or the timing change.
    own(node())
    project.picture.timing()
    return usualOf(prop, node(), project)
  })
}

/** A frame stays as it is while its scene plays. */
const canHaveKeys = ({ tag }: SceneNode, prop: Prop) => prop.isAnimated && tag !== "scene"

/** A list or a record, typed as the source has it. */
function DataField(props: { prop: Prop; value: unknown; onChange: (value: unknown) => void }) {
  const written = () => (props.value === undefined ? undefined : JSON.stringify(props.value))

  // Blank text clears the prop. Text that isn't JSON leaves it as it was, and the message shows
  // the placeholder as the pattern to follow.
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

/** Commas within a colour such as `rgb(0, 0, 0)` part nothing. */
function listOf(typed = ""): (string | number)[] | undefined {
  // A comma parts items unless a closing bracket follows with no opening one before it: "rgb(0, 0,
  // 0), 5" gives the colour and 5.
  const items = typed.split(/,(?![^(]*\))/).map((item) => item.trim())
  // Empty items go first, because `Number("")` is 0 and "10,,red" would gain a zero.
  const all = items.filter(Boolean).map((item) => (Number.isNaN(Number(item)) ? item : Number(item)))
  return all.length > 0 ? all : undefined
}

/**
 * A share of 0.25 shows as 25; what isn't a number, undefined included, passes through unchanged.
 */
const inPercent = (share: unknown) => (typeof share === "number" ? round(share * 100, 1) : share)

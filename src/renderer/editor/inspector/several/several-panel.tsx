/*
 * Edits what several selected elements share. Each field compares the live values of all the
 * nodes, shows the common one or "Mixed", and sends a change through `set`, which gathers the
 * edits of every node into one write. Fields are built by calling `field` with a prop, so each has
 * its own memo over the shared list of live props. At least one node is needed, since the first
 * one decides the step.
 */
import { createMemo, Show } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { counted } from "../../../../shared/numbers"
import { edgeRule } from "../../elements/params/prop-rules"
import { IconButton } from "../../ui/buttons/button"
import { Checkbox } from "../../ui/fields/checkbox"
import { NumberField } from "../../ui/fields/numbers/number-field"
import { CommandWords } from "../command-words"
import styles from "../element/element-panel.module.css"
import { LoopNote } from "../element/loop-note"
import { AlignButtons } from "../element/views/align-buttons"
import { TextFonts } from "../element/views/text-fonts"
import { setEdits, useProperties, valueIn } from "../properties"
import { FONT_SIZE, HEIGHT, HIDDEN, OPACITY, ROTATION, WIDTH, X, Y } from "../props/element-props"
import { type Prop, stepOf, time, usualOf } from "../props/prop"
import { Buttons, Section } from "../section"

/**
 * Names no step, so an arrow key moves the start by one frame.
 */
const START = time("start", "Start", edgeRule("start"))

/** What several elements have in common. A change is one step of history, however many they are. */
export function SeveralPanel(props: { nodes: readonly SceneNode[] }) {
  const { project, live, write } = useProperties()
  /** Each element is looked at once, not once for each field. */
  const all = createMemo(() => props.nodes.map(live))
  const count = () => counted(props.nodes.length, "element")
  // Decides whether the text section shows: the elements must all be text or all be captions, and
  // a mixture of the two has none.
  const isAll = (tag: string) => props.nodes.every((node) => node.tag === tag)
  // Ticked only when every element is hidden. With some hidden the box is empty, so ticking it
  // hides the rest too, and unticking hands on undefined for all.
  const isHidden = createMemo(() => all().every(({ hidden }) => hidden))

  function set(prop: Prop, value: unknown): void {
    // A node may give several edits or none; flattened into one list they reach `write` in a
    // single call, and two calls would no longer be one change.
    const edits = props.nodes.flatMap((node) => setEdits(project, node, prop, value))
    write(edits, `Set ${prop.name} on ${count()}`)
  }

  const field = (prop: Prop) => {
    // Widths of 100 and 100 show 100, while 100 and 200 leave the value out and put "Mixed" in the
    // placeholder.
    const shared = createMemo(() => sharedValue(all().map((each) => valueIn(each, prop))))
    // What counts without a written value can differ from element to element, so these are
    // compared in the same way.
    const usual = () => textOf(sharedValue(props.nodes.map((node) => usualOf(prop, node, project))))
    return (
      <NumberField
        label={prop.label}
        value={shared().value}
        placeholder={shared().isMixed ? "Mixed" : (prop.placeholder ?? usual())}
        step={stepOf(prop, props.nodes[0]!, project.picture)}
        min={prop.min}
        max={prop.max}
        unit={prop.unit}
        onChange={(value) => set(prop, value)}
      />
    )
  }

  return (
    <>
      <header class={styles.title}>
        <h2>{count()}</h2>
        <IconButton icon="close" label="Deselect" onClick={() => project.selection.select(null)} />
      </header>
      <LoopNote nodes={props.nodes} />
      <Section title="Layout">
        <Buttons>
          <AlignButtons />
        </Buttons>
        {field(X)}
        {field(Y)}
        {field(WIDTH)}
        {field(HEIGHT)}
        {field(ROTATION)}
        {field(OPACITY)}
      </Section>
      <Show when={isAll("text") || isAll("captions")}>
        <Section title="Text">
          <TextFonts nodes={props.nodes} />
          {field(FONT_SIZE)}
        </Section>
      </Show>
      <Section title="Timing">
        {field(START)}
        <Checkbox checked={isHidden()} onChange={(isOn) => set(HIDDEN, isOn || undefined)}>
          Hidden
        </Checkbox>
      </Section>
      <footer class={styles.actions}>
        <Buttons>
          <CommandWords command="clip.group">Group</CommandWords>
          <CommandWords command="edit.duplicate">Duplicate</CommandWords>
          <CommandWords command="edit.delete">Delete</CommandWords>
        </Buttons>
      </footer>
    </>
  )
}

/** What all of them have, or that they differ. */
function sharedValue(values: readonly unknown[]): { value?: unknown; isMixed: boolean } {
  // Compared by identity, so two arrays with equal items count as different. When no element has a
  // value the result is undefined and not mixed, which lets the placeholder fall back to the
  // usual.
  const isMixed = values.some((value) => value !== values[0])
  return isMixed ? { isMixed } : { value: values[0], isMixed }
}

/**
 * Only undefined gives no text; a shared 0 or false is shown.
 */
const textOf = ({ value, isMixed }: { value?: unknown; isMixed: boolean }) =>
  isMixed ? "Mixed" : value === undefined ? undefined : String(value)

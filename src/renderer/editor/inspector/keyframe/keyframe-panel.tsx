/*
 * Shows the form for a single key: time, value and easing, with buttons to jump to it, select the
 * element it moves, or delete it. The panel finds its context by climbing the tree, from the key
 * to its track, which names the property, and on to the element that holds the track. Fields read
 * through live() and every change goes out through set() and write(), so a drag on a number joins
 * the gesture that is under way.
 */
import { Show } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { keyTime } from "../../lanes/keyframes/key-edits"
import { Button } from "../../ui/buttons/button"
import { EasingEditor } from "../../ui/easing/easing-editor"
import { ColorField } from "../../ui/fields/colors/color-field"
import { NumberField } from "../../ui/fields/numbers/number-field"
import { CommandWords } from "../command-words"
import { useProperties } from "../properties"
import { Buttons, Section, Wide } from "../section"

/** One key: when it is, what it says, and how its value becomes the next one's. */
export function KeyframePanel(props: { node: SceneNode }) {
  const { live, project, write } = useProperties()
  const property = () => String(props.node.parent?.props.property ?? "")
  const holder = () => props.node.parent?.parent
  // Read through live() and not straight from the node, so that the fields wake when the key
  // changes. The Time field asks for it before keyTime() for the same reason.
  const key = () => live(props.node)

  function set(name: string, value: unknown): void {
    // Without a source there is no place in the code to write to, and the change is dropped.
    const { source, keyed } = props.node
    if (source) write([{ kind: "set", source, props: { [name]: value }, keyed }])
  }

  function goTo(): void {
    // A key's time counts within its element, so it is converted to scene time first. Without a
    // holder or a matching scene time the playhead stays; a time of 0 is valid, hence the check
    // against undefined.
    const time = holder() && project.picture.sceneTimeOfLocal(holder()!, keyTime(props.node))
    if (time !== undefined) project.playback.setTime(time)
  }

  return (
    <>
      <Section title={`Keyframe · ${property()}`}>
        <NumberField
          label="Time"
          value={key() && keyTime(props.node)}
          step={1 / project.picture.fps()}
          min={0}
          unit="s"
          onChange={(time = 0) => set("time", time)}
        />
        <Show
          when={typeof key().value === "string"}
          fallback={
            <NumberField
              label="Value"
              value={key().value}
              step={isShare(property()) ? 0.01 : 1}
              onChange={(value = 0) => set("value", value)}
            />
          }
        >
          <Wide>
            <ColorField label="Value" value={key().value} onChange={(color) => color && set("value", color)} />
          </Wide>
        </Show>
        <Buttons>
          <Button onClick={goTo}>Go to</Button>
          <Show when={holder()?.source}>
            {(source) => <Button onClick={() => project.selection.select(source())}>Select {holder()!.tag}</Button>}
          </Show>
          <CommandWords command="edit.delete">Delete</CommandWords>
        </Buttons>
      </Section>
      <Section title="Interpolation (to the next keyframe)">
        <Wide>
          <EasingEditor value={key().easing} onChange={(easing) => set("easing", easing)} />
        </Wide>
      </Section>
    </>
  )
}

/**
 * Also covers scaleX and scaleY. Whole steps would cross the full range of an opacity at once.
 */
const isShare = (property: string) => property === "opacity" || property.startsWith("scale")

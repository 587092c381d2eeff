/*
 * Lists the effects, strokes and shadows of an element in this order, whatever their order among
 * its children, with a button that offers to add another. A stroke or shadow starts from fixed
 * props, an effect from the default of its type. Each entry is a ChildItem that edits the child
 * itself.
 */
import { For } from "solid-js"
import type { SceneNode } from "../../../../../runtime/scene/node"
import { EFFECT_NAMES, effectDefault, effectName, NEW_SHADOW, NEW_STROKE } from "../../../elements/effects/effect-types"
import { useProperties } from "../../properties"
import { EFFECT_AMOUNT, SHADOW_LOOK, STROKE_LOOK } from "../../props/element-props"
import { Section } from "../../section"
import { AddButton, type Offer } from "./add-button"
import { ChildItem } from "./child-item"
import { ShadowAngle } from "./shadow-angle"

const OFFERS: readonly Offer[] = [
  { label: "Stroke", tag: "stroke", props: NEW_STROKE },
  { label: "Shadow", tag: "shadow", props: NEW_SHADOW },
  { separator: true },
  ...Object.entries(EFFECT_NAMES).map(([type, label]) => ({
    label,
    tag: "effect",
    props: { type, value: effectDefault(type) },
  })),
]

export function Effects(props: { node: SceneNode }) {
  const { own } = useProperties()
  const children = (tag: string) => {
    // The result is dropped: the call is there for its tracking, so that the children are read
    // again when the element changes.
    own(props.node)
    return props.node.childrenOf(tag)
  }
  return (
    <Section title="Effects" actions={<AddButton title="Add effect" parent={props.node} offers={OFFERS} />}>
      <For each={children("effect")}>
        {(effect) => <ChildItem node={effect} name={effectName(own(effect).type)} fields={[EFFECT_AMOUNT]} />}
      </For>
      <For each={children("stroke")}>{(stroke) => <ChildItem node={stroke} name="Stroke" fields={STROKE_LOOK} />}</For>
      <For each={children("shadow")}>
        {(shadow) => (
          <ChildItem node={shadow} name="Shadow" fields={SHADOW_LOOK}>
            <ShadowAngle node={shadow} />
          </ChildItem>
        )}
      </For>
    </Section>
  )
}

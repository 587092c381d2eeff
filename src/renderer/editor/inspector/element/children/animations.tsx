/*
 * Lists an element's animations in the inspector, each with its times and a switch between In and
 * Out, and offers every named animation for both phases. Adding goes through AddButton as an
 * insert, while the switch sets the phase on the animation itself.
 */
import { For } from "solid-js"
import type { SceneNode } from "../../../../../runtime/scene/node"
import { ANIMATION_NAMES, animationName } from "../../../elements/effects/effect-types"
import { Segments } from "../../../ui/buttons/segments"
import { useProperties } from "../../properties"
import { ANIMATION_TIMES, PHASE } from "../../props/element-props"
import { Section } from "../../section"
import { AddButton } from "./add-button"
import { ChildItem } from "./child-item"

/**
 * "In" is the default and is stored as no phase at all: picking it writes undefined, and any value
 * other than "out" reads as "in".
 */
const PHASES = [
  { value: "in", label: "In" },
  { value: "out", label: "Out" },
]

/** What brings the element in and takes it out. */
export function Animations(props: { node: SceneNode }) {
  const { own, set } = useProperties()
  const animations = () => {
    // The result is dropped; the call is made for its effect whenever the list is read.
    own(props.node)
    return props.node.childrenOf("animation")
  }
  return (
    <Section
      title="Animations"
      actions={
        <AddButton
          title="Add animation"
          parent={props.node}
          offers={Object.entries(ANIMATION_NAMES).flatMap(([type, name]) => [
            { label: `${name} In`, tag: "animation", props: { type, duration: 0.5 } },
            { label: `${name} Out`, tag: "animation", props: { type, phase: "out", duration: 0.5 } },
          ])}
        />
      }
    >
      <For each={animations()}>
        {(animation) => (
          <ChildItem
            node={animation}
            name={animationName(own(animation).type)}
            fields={ANIMATION_TIMES}
            aside={
              <Segments
                label="Phase"
                options={PHASES}
                value={own(animation).phase === "out" ? "out" : "in"}
                onPick={(phase) => set(animation, PHASE, phase === "in" ? undefined : phase)}
              />
            }
          />
        )}
      </For>
    </Section>
  )
}

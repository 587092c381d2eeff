import { For, Show } from "solid-js"
import type { SceneNode } from "../../../../../runtime/scene/node"
import { PAINT_TAGS } from "../../../../../shared/source/tags"
import { displayName } from "../../../elements/names"
import { titleOf } from "../../../elements/words"
import { useProperties } from "../../properties"
import { Section } from "../../section"
import { ChildItem } from "./child-item"

const isInside = ({ tag }: SceneNode) => PAINT_TAGS.has(tag) || INSIDE.has(tag)
const INSIDE: ReadonlySet<string> = new Set(["textRange", "colorStop", "mask"])

/** Paints and other parts of the element's look that have properties of their own, and no place on the timeline. */
export function Inside(props: { node: SceneNode }) {
  const { own } = useProperties()
  const children = () => {
    own(props.node)
    return props.node.children.filter(isInside)
  }
  const name = (node: SceneNode) => (own(node).name || node.props.src ? displayName(node) : titleOf(node.tag))
  return (
    <Show when={children().length > 0}>
      <Section title="Inside">
        <For each={children()}>{(child) => <ChildItem node={child} name={name(child)} />}</For>
      </Section>
    </Show>
  )
}

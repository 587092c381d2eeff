import { For, Show } from "solid-js"
import { isClipPath, type SceneNode } from "../../../../../runtime/scene/node"
import { PAINT_TAGS } from "../../../../../shared/source/tags"
import { displayName } from "../../../elements/names"
import { titleOf } from "../../../elements/words"
import { useProperties } from "../../properties"
import { HEIGHT, WIDTH, X, Y } from "../../props/element-props"
import { Section } from "../../section"
import { ChildItem } from "./child-item"

const isInside = (node: SceneNode) => PAINT_TAGS.has(node.tag) || INSIDE.has(node.tag) || isClipPath(node)
const INSIDE: ReadonlySet<string> = new Set(["textRange", "colorStop", "mask"])

const SHAPE = [X, Y, WIDTH, HEIGHT]

/** Paints, clipping shapes and other parts of the element's look that have no place on the timeline. */
export function Inside(props: { node: SceneNode }) {
  const { own, project } = useProperties()
  const children = () => {
    own(props.node)
    // A shape begins or ends to clip by a change of its own.
    project.picture.timing()
    return props.node.children.filter(isInside)
  }
  const name = (node: SceneNode) =>
    own(node).name || node.props.src || isClipPath(node) ? displayName(node) : titleOf(node.tag)
  return (
    <Show when={children().length > 0}>
      <Section title="Inside">
        <For each={children()}>
          {(child) => <ChildItem node={child} name={name(child)} fields={isClipPath(child) ? SHAPE : []} />}
        </For>
      </Section>
    </Show>
  )
}

// What a person sets of an element at the playhead, as edits of its source.

import { keyframed } from "../../../../runtime/animation/keyframes"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import type { Edit, SetEdit } from "../../../../shared/source/edits"
import { planProps } from "../../lanes/keyframes/param-edits"
import type { Picture } from "../picture/picture"

export function setEdit({ source, keyed }: SceneNode, props: Props): SetEdit[] {
  return source === undefined ? [] : [{ kind: "set", source, props, keyed }]
}

/** The props that a node shows at the playhead. */
export function liveProps(picture: Picture, node: SceneNode): Readonly<Props> {
  return keyframed(node, picture.playheadOn(node).local)
}

/** An animated prop gets its key at the playhead, any other goes on the element. */
export function propEdits(picture: Picture, given: SceneNode, props: Props): Edit[] {
  const node = standing(picture, given)
  return node ? planProps(node, picture.playheadOn(node), props) : []
}

/** A gesture can outlive the mount that it began on: then it goes on with the node that took the other's place. */
export function standing(
  { mount, node: nodeAt }: Pick<Picture, "mount" | "node">,
  node: SceneNode,
): SceneNode | undefined {
  if (!node.source) return undefined
  const nodes = mount()?.world.allBySource(node.source)
  return !nodes || nodes.includes(node) ? node : nodeAt(node.source)
}

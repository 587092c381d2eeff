// What a person sets of an element at the playhead, as edits of its source.

import { keyframed } from "../../../../runtime/animation/keyframes"
import { type Props, type SceneNode, timeOf } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import type { Edit, SetEdit } from "../../../../shared/source/edits"
import type { Picture } from "../picture/picture"

export function setEdit({ source, keyed }: SceneNode, props: Props): SetEdit[] {
  return source === undefined ? [] : [{ kind: "set", source, props, keyed }]
}

/** The props that a node shows at the playhead. */
export function liveProps(picture: Picture, node: SceneNode): Readonly<Props> {
  return keyframed(node, picture.localTime(node))
}

/** An animated prop gets its key at the playhead, any other goes on the element. */
export function propEdits(picture: Picture, given: SceneNode, props: Props): Edit[] {
  const node = standing(picture, given)
  if (!node) return []
  const edits: Edit[] = []
  const own: Props = {}
  for (const [name, value] of Object.entries(props)) {
    const track = node.childrenOf("keyframeTrack").find((track) => track.props.property === name && track.source)
    if (track && value != null) edits.push(...keyEdits(picture, node, track, value))
    else own[name] = value
  }
  return Object.keys(own).length === 0 ? edits : [...edits, ...setEdit(node, own)]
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

function keyEdits(picture: Picture, node: SceneNode, track: SceneNode, value: unknown): Edit[] {
  const time = round(picture.localTime(node))
  const halfFrame = 0.5 / picture.fps()
  const key = track
    .childrenOf("keyframe")
    .find((key) => key.source && Math.abs((timeOf(key, "time") ?? 0) - time) <= halfFrame)
  if (key) return setEdit(key, { value })
  return [{ kind: "insert", parent: track.source!, tag: "keyframe", props: { time, value } }]
}

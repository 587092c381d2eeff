import { numberOr } from "../../../../../runtime/prop-numbers"
import type { Props, SceneNode } from "../../../../../runtime/scene/node"
import { round } from "../../../../../shared/numbers"
import type { Edit } from "../../../../../shared/source/edits"
import { OTHER_SIDE, type Side } from "../../../elements/params/prop-rules"
import { trackFor } from "../../../lanes/keyframes/key-edits"
import { paramOf, planKeyValue } from "../../../lanes/keyframes/param-edits"
import { setEdit } from "../../../project/edits/prop-edits"

/** A quarter turn on, from -180 up to 180. */
export const quarterTurned = (rotation: number): number => round(((((rotation + 270) % 360) + 360) % 360) - 180)

/** Mirrors an element along one axis, and all its keys with it. */
export function planFlip(node: SceneNode, axis: Side): Edit[] {
  const { source, props } = node
  if (source === undefined) return []
  const [both, own] = [paramOf(node, { prop: "scale" }), paramOf(node, { prop: axis })]
  const turned = (keys: readonly SceneNode[]) => keys.flatMap((key) => planKeyValue(key, -numberOr(key.props.value, 1)))
  if (both.track?.source === undefined) {
    return own.track && props.scale == null ? turned(own.keys) : setEdit(node, flipped(props, axis))
  }
  // The keys of both sides become those of one, and the other side gets the same.
  const other = trackFor({ owner: source }, OTHER_SIDE[axis])
  const unheeded = [own.track, paramOf(node, { prop: OTHER_SIDE[axis] }).track]
  return [
    ...unheeded.flatMap((track): Edit[] => (track?.source ? [{ kind: "remove", source: track.source }] : [])),
    ...setEdit(node, { scale: undefined }),
    ...setEdit(both.track, { property: axis }),
    ...turned(both.keys),
    ...other.edits,
    ...both.keys.map(({ props: { time, value, easing } }): Edit => {
      return { kind: "insert", parent: other.parent, tag: "keyframe", props: { time, value, easing } }
    }),
  ]
}

/** Mirrored along one axis. One scale for both, which wins over the others, can't say that. */
export function flipped({ scale, scaleX, scaleY }: Props, axis: Side): Props {
  const scales = { scaleX: numberOr(scale, numberOr(scaleX, 1)), scaleY: numberOr(scale, numberOr(scaleY, 1)) }
  return { ...scales, [axis]: -scales[axis], scale: undefined }
}

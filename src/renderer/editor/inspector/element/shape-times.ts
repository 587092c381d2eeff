import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { CONTAINER_TAGS } from "../../../../shared/source/tags"
import type { Picture } from "../../project/picture/picture"

/**
 * The times that keep a rectangle where it plays as it begins or ends to clip its parent: a shape counts them from when
 * that is first seen, and everything else from when its clock begins. A group is seen from its first element on.
 */
export function shapeTimes({ spans }: Picture, rect: SceneNode, isShape: boolean): Props {
  const [holder, own] = [rect.parent && spans()?.get(rect.parent), spans()?.get(rect)]
  if (!holder || !own) return {}
  const others = CONTAINER_TAGS.has(rect.parent!.tag) ? rect.parent!.nodeChildren().filter((each) => each !== rect) : []
  const lead = others.length > 0 ? Math.min(...others.map((each) => spans()!.get(each)?.start ?? Infinity)) : 0
  if (lead === Infinity || (lead === 0 && holder.rate === 1)) return {}
  const moved = (time: number) => round(Math.max(0, isShape ? (time - lead) / holder.rate : time * holder.rate + lead))
  return { start: moved(own.start) || undefined, ...(rect.props.end != null && { end: moved(own.end) }) }
}

import type { SceneNode } from "../../../../runtime/scene/node"
import { followTarget } from "../../../../runtime/timing/follow"

/** The captions beside a clip that follow it: without it they would show nothing. */
export function captionsOf(clip: SceneNode): SceneNode[] {
  const captions = clip.parent?.childrenOf("captions") ?? []
  return captions.filter((each) => each.source && each.props.follow != null && followTarget(each) === clip)
}

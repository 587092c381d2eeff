// A locked lane keeps its clips, and everything that plays within them.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Lane, Tracks, TracksView } from "../tracks"
import { isSwitchedOn } from "./lane-state"

/** What the locked lanes hold. A video with sound lies on two lanes, and the lock of either holds it. */
export function lockedOwners({ captions, video, audio }: Tracks, view: TracksView): Set<SceneNode> {
  return ownersOn([...captions, ...video, ...audio].filter(({ id }) => isSwitchedOn(view, id, "locked")))
}

/** The owners of the lanes' clips, and a cut clip with each of its parts: it is changed as a whole too. */
function ownersOn(lanes: readonly Lane[]): Set<SceneNode> {
  const owners = new Set<SceneNode>()
  for (const { clips } of lanes) {
    for (const { owner } of clips) {
      owners.add(owner)
      if (owner instanceof CutPart) owners.add(owner.cut)
    }
  }
  return owners
}

/** Whether any of the nodes is one of the owners or stands in one. */
export function holdsAny(owners: ReadonlySet<SceneNode>, nodes: readonly SceneNode[]): boolean {
  if (owners.size === 0) return false
  const isHeld = (node: SceneNode | undefined): boolean =>
    node !== undefined && (owners.has(node) || isHeld(node.parent))
  return nodes.some(isHeld)
}

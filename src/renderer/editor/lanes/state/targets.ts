// Which lanes take what is added: pastes, inserts and edits that act without a selection.

import type { SceneNode } from "../../../../runtime/scene/node"
import type { Lane, Tracks, TracksView } from "../tracks"
import { isSwitchedOn } from "./lane-state"
import { ownersOn } from "./locks"

export function takesPaste(view: TracksView, { id }: Pick<Lane, "id">): boolean {
  return isSwitchedOn(view, id, "target") && !isSwitchedOn(view, id, "locked")
}

/** The first lane of one side that takes a paste. */
export function lowestTarget(lanes: readonly Lane[], view: TracksView): Lane | undefined {
  return lanes.find((lane) => takesPaste(view, lane))
}

/**
 * What edits without a selection reach. Caption lanes have no target to switch off, but nothing is cut that can't be
 * seen.
 */
export function targetedOwners(tracks: Tracks, view: TracksView, showsCaptions = true): Set<SceneNode> {
  const targeted = [...tracks.video, ...tracks.audio].filter(({ id }) => isSwitchedOn(view, id, "target"))
  return ownersOn(showsCaptions ? [...tracks.captions, ...targeted] : targeted)
}

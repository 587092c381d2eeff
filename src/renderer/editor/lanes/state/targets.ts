// Which lanes take what is added: pastes, inserts and edits that act without a selection.

import type { Lane, TracksView } from "../tracks"
import { isSwitchedOn } from "./lane-state"

export function takesPaste(view: TracksView, { id }: Pick<Lane, "id">): boolean {
  return isSwitchedOn(view, id, "target") && !isSwitchedOn(view, id, "locked")
}

/** The first lane of one side that takes a paste. */
export function lowestTarget(lanes: readonly Lane[], view: TracksView): Lane | undefined {
  return lanes.find((lane) => takesPaste(view, lane))
}

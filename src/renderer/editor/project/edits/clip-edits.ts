import type { SceneNode } from "../../../../runtime/scene/node"
import type { Edit, EditResult } from "../../../../shared/source/edits"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { notify } from "../../ui/toast"
import type { TimelineLink } from "../view/timeline-link"
import type { Gesture } from "./gesture"

/** How panels change a clip. What a lock holds stays as it is, and the person is told. */
export interface ClipEdits {
  writeTo(clip: SceneNode, edits: readonly Edit[], label: string): Promise<EditResult | undefined>
  /** Starts a change. While a lock holds the clip nothing shows, and the end says why. */
  beginOn(clip: SceneNode): ClipGesture
}

type ClipGesture = Pick<Gesture, "change" | "commit" | "cancel">

export function createClipEdits(timeline: Pick<TimelineLink, "isLocked">, begin: () => Gesture): ClipEdits {
  const beginOn = (clip: SceneNode) => (timeline.isLocked(clip) ? refused() : begin())
  return {
    beginOn,
    writeTo(clip, edits, label) {
      const gesture = beginOn(clip)
      gesture.change(edits)
      return gesture.commit(label)
    },
  }
}

function refused(): ClipGesture {
  let isChanged = false
  return {
    change: (edits) => {
      isChanged = edits.length > 0
    },
    async commit() {
      if (isChanged) notify(LOCK_HINT, "error")
      return undefined
    },
    cancel() {},
  }
}

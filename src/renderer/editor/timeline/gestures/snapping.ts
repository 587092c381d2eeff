// Times that a drag comes near to take hold of it.

import type { SceneNode } from "../../../../runtime/scene/node"
import { sceneMarkers } from "../../../../runtime/timing/markers"
import { firstAbove } from "../../../../shared/numbers"
import type { Lane } from "../../lanes/tracks"
import type { EditorProject } from "../../project/editor-project"
import { display } from "../state/display"
import type { Timeline } from "../timeline"
import { SNAP_PX } from "../view/sizes"
import { hasMod } from "./pointer"

export interface Snapped {
  /** What to add to the times. */
  by: number
  /** The time that took hold. */
  line: number | null
}

/** In rising order, so that thousands of them cost a drag nothing. */
export type SnapTargets = Float64Array

/** The modifier turns snapping round for as long as it is held. */
export const isSnapping = (event: MouseEvent) => hasMod(event) !== display("snap")

export function snapTimes(times: readonly number[], targets: SnapTargets, zoom: number): Snapped {
  const found: Snapped = { by: 0, line: null }
  let nearest = SNAP_PX / zoom
  for (const time of times) {
    for (const target of around(targets, time)) {
      const away = Math.abs(target - time)
      if (away >= nearest) continue
      nearest = away
      found.by = target - time
      found.line = target
    }
  }
  return found
}

/** The targets on both sides of a time. */
function around(targets: SnapTargets, time: number): SnapTargets {
  const next = firstAbove(targets, time)
  return targets.subarray(Math.max(0, next - 1), next + 1)
}

/** The times of the scene itself: its ends, the playhead, the work area and markers. */
export function sceneTargets({ picture, playhead }: EditorProject): number[] {
  const markers = sceneMarkers(picture.scene()).map(({ time }) => time)
  return [0, playhead.time(), ...picture.workarea(), picture.duration(), ...markers]
}

/** Also where clips start and end, but for those that move themselves. */
export function snapTargets(timeline: Timeline, isMoving = (_node: SceneNode) => false): SnapTargets {
  const times = sceneTargets(timeline.project)
  const { video, audio } = timeline.lanes.tracks()
  const add = ({ clips }: Lane) => {
    for (const { node, start, end } of clips) if (!isMoving(node)) times.push(start, end)
  }
  for (const lanes of [timeline.lanes.captionLanes(), video, audio]) for (const lane of lanes) add(lane)
  return Float64Array.from(times).sort()
}

import { keyframed } from "../../../../runtime/animation/keyframes"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { keyTime, planPenKey } from "../../lanes/keyframes/key-edits"
import type { Clip } from "../../lanes/tracks"
import { notify } from "../../ui/toast"
import type { Timeline } from "../timeline"

/** Adds a keyframe at a time: of the volume on a sound, of the opacity on anything else. */
export async function penKey(timeline: Timeline, { node, owner, side }: Clip, time: number): Promise<void> {
  const { project, lanes } = timeline
  if (node.source === undefined || node.keyed) return
  if (lanes.isLocked(node)) {
    notify(LOCK_HINT, "error")
    return
  }
  if (owner.source) project.view.save(owner.source, { expanded: true })
  await addKey(
    timeline,
    node,
    side === "audio" ? "volume" : "opacity",
    project.picture.localTime(node, project.picture.snap(time)),
  )
}

/** What an element has that doesn't say it, and the places that are written. */
const PENNED = { volume: { usual: 0, places: 1 }, opacity: { usual: 1, places: 3 } } as const

/**
 * Adds a keyframe at a second of the clip's source. It says what shows or sounds there anyway, so nothing changes yet.
 * Where there is one, it stays the only one.
 */
export async function addKey(
  { project }: Timeline,
  node: SceneNode,
  property: keyof typeof PENNED,
  local: number,
): Promise<void> {
  if (node.source === undefined) return
  const time = round(local)
  const track = node.childrenOf("keyframeTrack").find(({ props }) => props.property === property)
  const isNear = (key: SceneNode) => Math.abs(keyTime(key) - time) <= 0.5 / project.picture.fps()
  if (track?.childrenOf("keyframe").some(isNear)) return
  const { usual, places } = PENNED[property]
  const now = keyframed(node, time)[property]
  const key = { time, value: typeof now === "number" ? round(now, places) : usual }
  await project.edits.write(
    planPenKey({ owner: node.source, track: track?.source }, property, key),
    undefined,
    "Add keyframe",
  )
}

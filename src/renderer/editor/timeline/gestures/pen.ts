import { round } from "../../../../shared/numbers"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { planPenKey } from "../../lanes/keyframes/key-edits"
import type { Clip } from "../../lanes/tracks"
import { notify } from "../../ui/toast"
import type { Timeline } from "../timeline"

/** Adds a keyframe at a time: of the volume on a sound, of the opacity on anything else. */
export async function penKey(
  { project, isLocked }: Timeline,
  { node, owner, side }: Clip,
  time: number,
): Promise<void> {
  const { source, keyed } = node
  if (source === undefined || keyed) return
  if (isLocked(node)) {
    notify(LOCK_HINT, "error")
    return
  }
  const [property, fallback] = side === "audio" ? (["volume", 0] as const) : (["opacity", 1] as const)
  const track = node.childrenOf("keyframeTrack").find(({ props }) => props.property === property)
  const key = {
    time: round(project.localTime(node, project.snap(time))),
    value: project.liveProps(node)[property] ?? fallback,
  }
  const edits = planPenKey({ owner: source, track: track?.source }, property, key)
  if (owner.source) project.saveView(owner.source, { expanded: true })
  await project.edit(edits, undefined, "Add keyframe")
}

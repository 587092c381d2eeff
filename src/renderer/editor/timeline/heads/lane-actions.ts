// What the controls of a lane do. Some change only how the timeline works; the eye and the speaker change the lane's
// clips, and so what is exported.

import type { SceneNode } from "../../../../runtime/scene/node"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { patchOf, patchPressed } from "../../lanes/landing/patches"
import { wasSkipped } from "../../lanes/state/guards"
import {
  activeLane as activeAmong,
  isSounding,
  type LaneProp,
  ownersOfLane,
  planLaneProp,
  sounding,
} from "../../lanes/state/lane-elements"
import {
  FULL_H,
  type HeightPreset,
  MINI_H,
  nextHeight,
  withHeight,
  withoutHeights,
} from "../../lanes/state/lane-heights"
import { isSwitchedOn, type LaneSwitch, switched, withLanes } from "../../lanes/state/lane-state"
import { type Lane, laneId, type Side } from "../../lanes/tracks"
import { notify } from "../../ui/toast"
import type { Timeline } from "../timeline"

export const laneHas = ({ project }: Timeline, { id }: Pick<Lane, "id">, name: LaneSwitch) =>
  isSwitchedOn(project.tracksView(), id, name)

/** Turns a switch of the lane on or off. Captions have no target, solo, automation and height to change. */
export function toggleLane(timeline: Timeline, lane: Lane, name: LaneSwitch): void {
  if (lane.side === "caption" && name !== "locked" && name !== "syncLock") return
  timeline.project.setLane(lane.id, switched(name, !laneHas(timeline, lane, name)))
}

/** Whether what the Source monitor puts into the scene lands on the lane. */
export const isPatched = ({ project, tracks }: Timeline, { id, side }: Pick<Lane, "id" | "side">) =>
  side !== "caption" && patchOf(project.tracksView(), side, tracks()[side].length) === id

export function togglePatch({ project }: Timeline, { id, side }: Lane): void {
  if (side !== "caption") project.setTracks({ patch: patchPressed(project.tracksView(), side, id) })
}

/** The lane that commands mean, of those sides. */
export function activeLane(timeline: Timeline, sides?: readonly Side[]): Lane | undefined {
  const { video, audio } = timeline.tracks()
  const shown = { captions: timeline.captionLanes(), video, audio }
  return activeAmong(shown, timeline.headLane() ?? undefined, timeline.project.selectedNodes(), sides)
}

/** These three look no further than they must: a lane can hold thousands of clips, most of them heard and seen. */
export const hasSound = ({ clips }: Lane) => clips.some(isSounding)

export function isMuted(timeline: Timeline, lane: Lane): boolean {
  timeline.followSwitches()
  return lane.clips.every((clip) => clip.node.props.muted || !isSounding(clip)) && hasSound(lane)
}

export function isHidden(timeline: Timeline, { clips }: Lane): boolean {
  timeline.followSwitches()
  return clips.length > 0 && clips.every(({ owner }) => owner.props.hidden)
}

export function toggleMute(timeline: Timeline, lane: Lane): Promise<void> {
  return writeLaneProp(timeline, sounding(lane), "muted", "Nothing on this track has sound.")
}

export function toggleHidden(timeline: Timeline, lane: Lane): Promise<void> {
  return writeLaneProp(timeline, ownersOfLane(lane), "hidden", "This track has no clips to hide.")
}

const LABELS: Record<LaneProp, readonly [on: string, off: string]> = {
  muted: ["Mute track", "Unmute track"],
  hidden: ["Hide track", "Show track"],
}

async function writeLaneProp(
  { project, isLocked, tellSwitched }: Timeline,
  elements: readonly SceneNode[],
  prop: LaneProp,
  nothing: string,
): Promise<void> {
  if (elements.length === 0) {
    notify(nothing)
    return
  }
  const plan = planLaneProp(elements, prop, isLocked)
  if (plan.held > 0) notify(LOCK_HINT, "error")
  if (plan.elements.length === 0) return
  const before = plan.elements.map((element) => [element, element.props[prop]] as const)
  const written = project.edit(plan.edits, undefined, LABELS[prop][plan.value ? 0 : 1])
  tellSwitched()
  const result = await written
  if (!result) {
    tellSwitched()
    return
  }
  // What the source can't hold, such as one render of a loop, shows as it is.
  for (const [element, value] of before) {
    if (!element.source || !wasSkipped(result.skipped, element.source)) continue
    if (value) element.props[prop] = value
    else delete element.props[prop]
    element.touch(prop)
  }
}

/** Opens or closes the keyframe rows of the lane's clips. */
export function toggleKeyRows({ project, isOpen, keyRows, showLane }: Timeline, lane: Lane): void {
  const expanded = isOpen(lane) ? null : true
  const owners = new Set(keyRows(lane).flatMap(({ clip }) => clip.owner.source ?? []))
  for (const owner of owners) project.saveView(owner, { expanded })
  showLane(lane)
}

export function toggleHeight({ project, clipH }: Timeline, lane: Lane): void {
  if (lane.side === "caption") return
  project.setLane(lane.id, { height: nextHeight(clipH(lane)), collapsed: undefined })
}

const laneIds = ({ tracks }: Timeline) => [...tracks().video, ...tracks().audio].map(({ id }) => id)

function heightenAll(timeline: Timeline, height: number): void {
  const { project } = timeline
  project.setTracks({ lanes: withHeight(project.tracksView(), laneIds(timeline), height) })
}

export const expandAll = (timeline: Timeline) => heightenAll(timeline, FULL_H)
export const minimizeAll = (timeline: Timeline) => heightenAll(timeline, MINI_H)

export function pickHeightPreset({ project, setHeightPreset }: Timeline, preset: HeightPreset): void {
  setHeightPreset(preset)
  project.setTracks({ lanes: withoutHeights(project.tracksView()) })
}

/** The audio lanes that somebody has put sound on; the first one while there is none. */
function heardLanes({ tracks }: Timeline): string[] {
  const used = new Set(Object.values(tracks().lanes.audio))
  return used.size > 0 ? [...used].map((n) => laneId("audio", n)) : [laneId("audio", 1)]
}

export const showsAutomation = (timeline: Timeline) =>
  heardLanes(timeline).every((id) => laneHas(timeline, { id }, "automation"))

export function toggleAutomation(timeline: Timeline): void {
  const { project } = timeline
  const change = switched("automation", !showsAutomation(timeline))
  project.setTracks({ lanes: withLanes(project.tracksView(), heardLanes(timeline), change) })
}

export const showsDuplicates = ({ project }: Timeline) => project.tracksView().duplicates === true

export const toggleDuplicates = (timeline: Timeline) =>
  timeline.project.setTracks({ duplicates: showsDuplicates(timeline) ? undefined : true })

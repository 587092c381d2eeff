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
import type { ViewState } from "../../project/view/view-state"
import { notify } from "../../ui/toast"
import type { SceneLanes } from "../state/scene-lanes"
import type { Timeline } from "../timeline"

export const laneHas = (view: ViewState, { id }: Pick<Lane, "id">, name: LaneSwitch) =>
  isSwitchedOn(view.tracks(), id, name)

/** Turns a switch of the lane on or off. Captions have no target, solo, automation and height to change. */
export function toggleLane(view: ViewState, lane: Lane, name: LaneSwitch): void {
  if (lane.side === "caption" && name !== "locked" && name !== "syncLock") return
  view.setLane(lane.id, switched(name, !laneHas(view, lane, name)))
}

/** Whether what the Source monitor puts into the scene lands on the lane. */
export const isPatched = ({ project, lanes }: Timeline, { id, side }: Pick<Lane, "id" | "side">) =>
  side !== "caption" && patchOf(project.view.tracks(), side, lanes.tracks()[side].length) === id

export function togglePatch({ project }: Timeline, { id, side }: Lane): void {
  if (side !== "caption") project.view.setTracks({ patch: patchPressed(project.view.tracks(), side, id) })
}

/** The lane that commands mean, of those sides. */
export function activeLane({ lanes, marks, project }: Timeline, sides?: readonly Side[]): Lane | undefined {
  const { video, audio } = lanes.tracks()
  const shown = { captions: lanes.captionLanes(), video, audio }
  return activeAmong(shown, marks.headLane() ?? undefined, project.selection.nodes(), sides)
}

/** These three look no further than they must: a lane can hold thousands of clips, most of them heard and seen. */
export const hasSound = ({ clips }: Lane) => clips.some(isSounding)

export function isMuted(lanes: SceneLanes, lane: Lane): boolean {
  lanes.followSwitches()
  return lane.clips.every((clip) => clip.node.props.muted || !isSounding(clip)) && hasSound(lane)
}

export function isHidden(lanes: SceneLanes, { clips }: Lane): boolean {
  lanes.followSwitches()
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
  { project, lanes }: Timeline,
  elements: readonly SceneNode[],
  prop: LaneProp,
  nothing: string,
): Promise<void> {
  if (elements.length === 0) {
    notify(nothing)
    return
  }
  const plan = planLaneProp(elements, prop, lanes.isLocked)
  if (plan.held > 0) notify(LOCK_HINT, "error")
  if (plan.elements.length === 0) return
  const before = plan.elements.map((element) => [element, element.props[prop]] as const)
  const written = project.edits.write(plan.edits, undefined, LABELS[prop][plan.value ? 0 : 1])
  lanes.tellSwitched()
  const result = await written
  if (!result) {
    lanes.tellSwitched()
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
export function toggleKeyRows({ project, layout }: Timeline, lane: Lane): void {
  const expanded = layout.isOpen(lane) ? null : true
  const owners = new Set(layout.keyRows(lane).flatMap(({ clip }) => clip.owner.source ?? []))
  for (const owner of owners) project.view.save(owner, { expanded })
  layout.showLane(lane)
}

export function toggleHeight({ project, layout }: Timeline, lane: Lane): void {
  if (lane.side === "caption") return
  project.view.setLane(lane.id, { height: nextHeight(layout.clipH(lane)), collapsed: undefined })
}

const laneIds = (lanes: SceneLanes) => [...lanes.tracks().video, ...lanes.tracks().audio].map(({ id }) => id)

function heightenAll({ project, lanes }: Timeline, height: number): void {
  project.view.setTracks({ lanes: withHeight(project.view.tracks(), laneIds(lanes), height) })
}

export const expandAll = (timeline: Timeline) => heightenAll(timeline, FULL_H)
export const minimizeAll = (timeline: Timeline) => heightenAll(timeline, MINI_H)

export function pickHeightPreset({ project, layout }: Timeline, preset: HeightPreset): void {
  layout.setHeightPreset(preset)
  project.view.setTracks({ lanes: withoutHeights(project.view.tracks()) })
}

/** The audio lanes that somebody has put sound on; the first one while there is none. */
function heardLanes(lanes: SceneLanes): string[] {
  const used = new Set(Object.values(lanes.tracks().lanes.audio))
  return used.size > 0 ? [...used].map((n) => laneId("audio", n)) : [laneId("audio", 1)]
}

export const showsAutomation = ({ lanes, project }: Timeline) =>
  heardLanes(lanes).every((id) => laneHas(project.view, { id }, "automation"))

export function toggleAutomation(timeline: Timeline): void {
  const { project } = timeline
  const change = switched("automation", !showsAutomation(timeline))
  project.view.setTracks({ lanes: withLanes(project.view.tracks(), heardLanes(timeline.lanes), change) })
}

export const showsDuplicates = (view: ViewState) => view.tracks().duplicates === true

export const toggleDuplicates = (view: ViewState) =>
  view.setTracks({ duplicates: showsDuplicates(view) ? undefined : true })

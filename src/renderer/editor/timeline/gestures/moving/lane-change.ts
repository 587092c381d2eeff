// Clips that are dragged onto other lanes.

import { CutPart, type SceneNode } from "../../../../../runtime/scene/node"
import type { Edit, MoveEdit } from "../../../../../shared/source/edits"
import { placeLanes, planLaneMove } from "../../../cuts/lane-move"
import { isLooped, isTimedByLoop } from "../../../elements/looped"
import { displayName } from "../../../elements/names"
import { isSwitchedOn } from "../../../lanes/state/lane-state"
import { type Clip, keyOf, laneId } from "../../../lanes/tracks"
import type { Picture } from "../../../project/picture/picture"
import { notify } from "../../../ui/toast"
import type { PaneSide } from "../../state/lane-layout"
import type { Ghost } from "../../state/marks"
import type { SceneLanes } from "../../state/scene-lanes"
import type { Timeline } from "../../timeline"

/** The clips of one side that a drag can take to other lanes, with the lane that each is on. */
export interface LaneDrag {
  side: PaneSide
  /** The lane that was pressed. */
  grabbed: number
  owners: ReadonlyMap<SceneNode, number>
  clips: readonly Clip[]
}

/** Nothing for captions, whose lanes follow the picture. */
export function beginLaneDrag(
  lanes: SceneLanes,
  { side, owner }: Clip,
  owns: (node: SceneNode) => boolean,
): LaneDrag | undefined {
  if (side === "caption") return undefined
  const owners = new Map<SceneNode, number>()
  const clips: Clip[] = []
  for (const lane of lanes.tracks()[side]) {
    for (const clip of lane.clips) {
      if (!owns(clip.owner)) continue
      owners.set(clip.owner, lane.n)
      clips.push(clip)
    }
  }
  const grabbed = owners.get(owner)
  return grabbed === undefined ? undefined : { side, grabbed, owners, clips }
}

const LOOP_HINT = "A loop's clips cannot change lanes. Use unroll to turn the loop into plain elements first."
const COMPUTED_HINT =
  "A clip whose id is worked out by code cannot change lanes. Write a plain id for it in the Code panel first."

const landing = (lane: number, by: number) => Math.max(1, lane + by)

/** How many lanes away the pointer is; none where a lock keeps the lane as it is. */
export function lanesAway(
  { refs, layout, project }: Timeline,
  { side, grabbed, owners }: LaneDrag,
  { clientY }: PointerEvent,
): number {
  const top = refs[side]?.getBoundingClientRect().top ?? 0
  const by = layout.laneUnder(side, clientY - top) - grabbed
  const view = project.view.tracks()
  const isHeld = [...owners.values()].some((lane) => isSwitchedOn(view, laneId(side, landing(lane, by)), "locked"))
  return isHeld ? 0 : by
}

export function ghostOf(lanes: SceneLanes, { side, owners, clips }: LaneDrag, by: number): Ghost | null {
  if (by === 0) return null
  return {
    side,
    clips: clips.map((clip) => {
      const [start, end] = lanes.spanOf(clip)
      return { lane: landing(owners.get(clip.owner)!, by), start, end, label: displayName(clip.node) }
    }),
  }
}

export interface LaneEdits {
  edits: Edit[]
  /** The lane that the first clip lands on. */
  lane: string
  /** Shows the lanes as they were. */
  takeBack(): void
}

/** What to write so that the clips lie on other lanes, and so many seconds later. */
export function laneEdits(
  { project, lanes }: Timeline,
  { side, owners }: LaneDrag,
  away: number,
  by: number,
): LaneEdits | undefined {
  const scene = project.picture.scene()?.source
  const { keys, stacks } = lanes.tracks()
  if (scene === undefined || away === 0) return undefined
  const held = [...owners.keys()].filter(
    (owner) => isLooped(owner) || owner.source === undefined || keys.get(owner) !== keyOf(owner),
  )
  if (held.length > 0) {
    const isComputed = held.every((owner) => isLooped(owner) && !isTimedByLoop(owner))
    notify(isComputed ? COMPUTED_HINT : LOOP_HINT, "error")
    return undefined
  }
  const stacked = new Map(stacks[side].map((each) => [each.key, each]))
  const moves = Array.from(owners, ([owner, lane]) => {
    const key = keys.get(owner)!
    const { start, end } = stacked.get(key)!
    return { key, to: landing(lane, away), span: { start: start + by, end: end + by } }
  })
  const plan = planLaneMove(side, stacks[side], moves, scene)
  const present = new Set(stacks[side].map(({ key }) => key))
  const before = project.view.tracks().placed
  const placed = placeLanes(before, side, plan.lanes, present)
  const remembered = Object.entries(project.timeline.lanes.memory.lanes[side] ?? {}).filter(
    ([key]) => !(key in plan.lanes),
  )
  project.timeline.lanes.memory.lanes = {
    ...project.timeline.lanes.memory.lanes,
    [side]: Object.fromEntries(remembered),
  }
  // The order of pictures changes with the source, and until then other lanes would contradict it.
  const value = plan.edits.length > 0 ? { ...project.view.tracks(), placed } : project.view.stageTracks({ placed })
  return {
    edits: [...inSource(project.picture, plan.edits), { kind: "set", source: scene, props: { tracks: value } }],
    lane: laneId(side, moves[0]!.to),
    takeBack: () => void project.view.stageTracks({ placed: before }),
  }
}

/** The moves as the source can take them: a cut clip is one element there, however many parts of it lie on lanes. */
function inSource(picture: Picture, edits: readonly MoveEdit[]): MoveEdit[] {
  const whole = (source: string | undefined) => {
    const standing = source === undefined ? undefined : picture.node(source)
    return standing instanceof CutPart ? standing.cut.source : source
  }
  const moved = new Set<string>()
  return edits.flatMap((edit) => {
    const [source, before, after] = [whole(edit.source)!, whole(edit.before), whole(edit.after)]
    if (moved.has(source) || before === source || after === source) return []
    moved.add(source)
    return { ...edit, source, before, after }
  })
}

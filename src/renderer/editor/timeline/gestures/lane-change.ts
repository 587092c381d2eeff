// Clips that are dragged onto other lanes.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import { placeLanes, planLaneMove } from "../../cuts/lane-move"
import { displayName } from "../../elements/names"
import { isSwitchedOn } from "../../lanes/state/lane-state"
import { type Clip, laneId } from "../../lanes/tracks"
import { notify } from "../../ui/toast"
import type { PaneSide } from "../state/lane-layout"
import type { Ghost } from "../state/marks"
import type { Timeline } from "../timeline"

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
  { tracks }: Timeline,
  { side, owner }: Clip,
  owns: (node: SceneNode) => boolean,
): LaneDrag | undefined {
  if (side === "caption") return undefined
  const owners = new Map<SceneNode, number>()
  const clips: Clip[] = []
  for (const lane of tracks()[side]) {
    for (const clip of lane.clips) {
      if (!owns(clip.owner)) continue
      owners.set(clip.owner, lane.n)
      clips.push(clip)
    }
  }
  const grabbed = owners.get(owner)
  return grabbed === undefined ? undefined : { side, grabbed, owners, clips }
}

const landing = (lane: number, by: number) => Math.max(1, lane + by)

/** How many lanes away the pointer is; none where a lock keeps the lane as it is. */
export function lanesAway(timeline: Timeline, { side, grabbed, owners }: LaneDrag, { clientY }: PointerEvent): number {
  const top = timeline.refs[side]?.getBoundingClientRect().top ?? 0
  const by = timeline.laneUnder(side, clientY - top) - grabbed
  const view = timeline.project.tracksView()
  const isHeld = [...owners.values()].some((lane) => isSwitchedOn(view, laneId(side, landing(lane, by)), "locked"))
  return isHeld ? 0 : by
}

export function ghostOf({ spanOf }: Timeline, { side, owners, clips }: LaneDrag, by: number): Ghost | null {
  if (by === 0) return null
  return {
    side,
    clips: clips.map((clip) => {
      const [start, end] = spanOf(clip)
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
  timeline: Timeline,
  { side, owners, clips }: LaneDrag,
  away: number,
  by: number,
): LaneEdits | undefined {
  const { project, tracks } = timeline
  const scene = project.scene()?.source
  const { keys, stacks } = tracks()
  if (scene === undefined || away === 0) return undefined
  if (
    [...owners.keys()].some((owner) => owner.keyed || owner.source === undefined || keys.get(owner) !== owner.source)
  ) {
    notify("A loop's clips cannot change lanes. Use unroll to turn the loop into plain elements first.", "error")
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
  const before = project.tracksView().placed
  const placed = placeLanes(before, side, plan.lanes, present)
  const { laneMemory } = project
  const remembered = Object.entries(laneMemory.lanes[side] ?? {}).filter(([key]) => !(key in plan.lanes))
  laneMemory.lanes = { ...laneMemory.lanes, [side]: Object.fromEntries(remembered) }
  // The order of pictures changes with the source, and until then other lanes would contradict it.
  const value = plan.edits.length > 0 ? { ...project.tracksView(), placed } : project.stageTracks({ placed })
  return {
    edits: [...wholeMoves(plan.edits, clips), { kind: "set", source: scene, props: { tracks: value } }],
    lane: laneId(side, moves[0]!.to),
    takeBack: () => void project.stageTracks({ placed: before }),
  }
}

/** A cut clip is one element, however many parts of it lie on the lane. */
function wholeMoves(edits: readonly Edit[], clips: readonly Clip[]): Edit[] {
  const parts = new Map(clips.flatMap(({ node }) => (node instanceof CutPart ? [[node.source, node.cut.source!]] : [])))
  const whole = (source: string | undefined) => (source === undefined ? undefined : (parts.get(source) ?? source))
  const moved = new Set<string>()
  return edits
    .filter((edit) => {
      if (edit.kind !== "move") return true
      const source = whole(edit.source)!
      if (moved.has(source) || whole(edit.before) === source || whole(edit.after) === source) return false
      moved.add(source)
      return true
    })
    .map((edit) => (edit.kind === "move" ? { ...edit, source: whole(edit.source)! } : edit))
}

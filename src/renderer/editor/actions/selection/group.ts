// Groups hold elements that move and fade together, on a clock of their own.

import type { Point } from "../../../../runtime/draw/matrix"
import { isClipPath, isCut, type Props, playbackRate, type SceneNode } from "../../../../runtime/scene/node"
import { followTarget } from "../../../../runtime/timing/follow"
import { counted, round } from "../../../../shared/numbers"
import { landed, pendingAddress } from "../../../../shared/source/address"
import type { Address, Edit } from "../../../../shared/source/edits"
import { STYLE_TAGS } from "../../../../shared/source/tags"
import { writtenTime } from "../../../../shared/time"
import { wholeClip } from "../../cuts/sound/unlink"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"
import { boxAround } from "./align"
import { selectedElements, selectedWholes, unlocked } from "./selected"

export async function group(project: EditorProject): Promise<void> {
  const nodes = unlocked(project.timeline, selectedWholes(project.selection))
  if (nodes.length === 0) return
  const edits = planGroup(nodes, pendingAddress(), cornerOf(project, nodes))
  if ("error" in edits) {
    notify(edits.error, "error")
    return
  }
  const result = await project.edits.write(edits, undefined, `Group ${counted(nodes.length, "element")}`)
  if (!result) return
  project.selection.set(landed(result))
  void project.timeline.view()?.showSelected()
}

export const isGroupSelected = ({ selection }: EditorProject) => selection.nodes().some(({ tag }) => tag === "group")

export async function ungroup(project: EditorProject): Promise<void> {
  const groups = await withPlaces(
    project,
    unlocked(
      project.timeline,
      selectedElements(project.selection).filter(({ tag }) => tag === "group"),
    ),
  )
  if (groups.length === 0) return
  const children = groups.flatMap((each) => each.nodeChildren().map(({ source }) => source))
  const isPoorer = groups.some(losesLook)
  const isClipped = groups.some(({ children }) => children.some(isClipPath))
  const result = await project.edits.write(
    groups.flatMap(planUngroup),
    undefined,
    `Ungroup ${counted(groups.length, "group")}`,
  )
  if (!result) return
  project.selection.set(children)
  if (isPoorer) notify("Ungrouped: the group's rotation, scale, opacity and effects were not carried over")
  else if (isClipped) notify("Ungrouped: the shape that clipped the group was not carried over")
}

/** The groups whose elements can take their place. Those of the others would get new times, and stay in the group. */
async function withPlaces({ id, main }: EditorProject, groups: readonly SceneNode[]): Promise<SceneNode[]> {
  if (groups.length === 0) return []
  const texts = await main.invoke(
    "project:serialize",
    id,
    groups.map(({ source }) => source!),
  )
  const placed = groups.filter((_group, i) => !texts[i]?.isDrawn)
  if (placed.length < groups.length) {
    notify(
      "A component draws the group in several places, so it has to stay. Change the component in the Code panel.",
      "error",
    )
  }
  return placed
}

/** The top left corner of what they draw, in their scene; nothing for elements that have no place of their own. */
function cornerOf(project: EditorProject, nodes: readonly SceneNode[]): Point | undefined {
  const [canvas, scene] = [project.canvas(), project.picture.scene()]
  const frame = scene?.source && canvas?.bounds(scene.source)
  if (!frame || nodes.some(({ tag, parent }) => parent !== scene || !PLACED_TAGS.has(tag))) return undefined
  const boxes = nodes.flatMap(({ source }) => (source && canvas?.bounds(source)) || [])
  if (boxes.length === 0) return undefined
  const { x, y } = boxAround(boxes)
  return { x: Math.round((x - frame.x) / frame.scale), y: Math.round((y - frame.y) / frame.scale) }
}

const PLACED_TAGS = new Set(["rect", "video", "image", "lottie", "text", "html", "surface", "group", "audio"])

/**
 * Puts the elements into one group, or says why that can't be. A group turns and grows about the middle of what it
 * holds as if that began at its own place, so the group begins at their `corner`.
 */
export function planGroup(
  nodes: readonly SceneNode[],
  group: Address,
  corner: Point = { x: 0, y: 0 },
): Edit[] | { error: string } {
  const [first] = nodes
  if (!first || nodes.some(({ parent, file }) => parent !== first.parent || file !== first.file)) {
    return { error: "Group: select elements of one parent" }
  }
  const grouped = new Set(nodes.map(wholeClip))
  for (const captions of first.parent?.childrenOf("captions") ?? []) {
    const clip = captions.props.follow == null ? undefined : followTarget(captions)
    if (typeof clip !== "object") continue
    // They find their clip only beside them.
    if (grouped.has(clip)) grouped.add(captions)
    else if (grouped.has(captions)) {
      return { error: "Group: captions stay beside the clip that they follow. Select that clip too." }
    }
  }
  const sources = [...grouped].flatMap(({ source }) => source ?? [])
  const place = { ...(corner.x !== 0 && { x: corner.x }), ...(corner.y !== 0 && { y: corner.y }) }
  const back = { x: -corner.x, y: -corner.y }
  return [
    ...[...grouped].flatMap((child) => shifted(child, back)),
    { kind: "wrap", sources, tag: "group", props: { name: "Group", ...place }, source: group },
  ]
}

/** Takes the group away; what was in it stays where and when it was. */
export function planUngroup(group: SceneNode): Edit[] {
  const children = new Set(group.nodeChildren().map(wholeClip))
  return [...children].flatMap((child) => inParent(child, group)).concat({ kind: "unwrap", source: group.source! })
}

/** Whether ungrouping loses some of the look. */
export function losesLook({ props, children }: SceneNode): boolean {
  const { rotation = 0, scale = 1, opacity = 1 } = props
  return rotation !== 0 || scale !== 1 || opacity !== 1 || children.some(({ tag }) => STYLE_TAGS.has(tag))
}

function inParent(child: SceneNode, group: SceneNode): Edit[] {
  const { x, y } = group.props
  return shifted(child, { x: Number(x ?? 0), y: Number(y ?? 0) }, timesInParent(child, group))
}

/** Moves an element with all its keyframes, and sets other props with that. */
function shifted(child: SceneNode, way: Point, others: Props = {}): Edit[] {
  const { source, keyed } = child
  if (source === undefined) return []
  const props: Props = { ...others }
  const keys: Edit[] = []
  for (const axis of ["x", "y"] as const) {
    const by = way[axis]
    if (!by || child.tag === "audio") continue
    props[axis] = round(Number(child.props[axis] ?? 0) + by)
    for (const track of child.childrenOf("keyframeTrack").filter((each) => each.props.property === axis)) {
      for (const key of track.childrenOf("keyframe")) {
        const { value } = key.props
        if (!key.source || typeof value !== "number") continue
        keys.push({ kind: "set", source: key.source, props: { value: round(value + by) }, keyed: key.keyed })
      }
    }
  }
  return Object.keys(props).length > 0 ? [{ kind: "set", source, props, keyed }, ...keys] : keys
}

/** The child's times on the clock that the group's are on. */
function timesInParent(child: SceneNode, group: SceneNode): Props {
  const from = writtenTime(group.props.start) ?? 0
  const last = writtenTime(group.props.end)
  const rate = playbackRate(group)
  const isFollowing = child.tag === "captions" && child.props.follow != null
  if (isFollowing || (from === 0 && last === undefined && rate === 1)) return {}
  const outside = (time: number) => from + time / rate
  const start = writtenTime(child.props.start) ?? 0
  const end = writtenTime(child.props.end)
  // What begins behind the group's end has never been seen, and keeps its length.
  const isUnseen = last !== undefined && outside(start) >= last
  const ends = [end === undefined ? [] : outside(end), isUnseen ? [] : (last ?? [])].flat()
  return {
    ...(outside(start) !== start && { start: round(outside(start)) }),
    ...(ends.length > 0 && !isCut(child) && { end: round(Math.min(...ends)) }),
    ...(isUnseen && { hidden: true }),
    ...(rate !== 1 && { playbackRate: round(playbackRate(child) * rate, 4) }),
  }
}

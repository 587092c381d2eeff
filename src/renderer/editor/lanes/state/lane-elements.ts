// A lane has no props of its own: hiding or muting it changes the elements that lie on it.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import { holdersOf } from "../../../../runtime/timing/scene-clock"
import type { SetEdit } from "../../../../shared/source/edits"
import type { Clip, Lane } from "../tracks"
import { splitLocked } from "./guards"

/** Each element once: a cut clip in place of its parts, and the first of the renders that share one. */
export function elementsOf(nodes: Iterable<SceneNode>): SceneNode[] {
  const elements = new Map<unknown, SceneNode>()
  for (const node of nodes) {
    const element = node instanceof CutPart ? node.cut : node
    const key = element.source ?? element
    if (!elements.has(key)) elements.set(key, element)
  }
  return [...elements.values()]
}

/** Whether the clip has a sound of its own, be it muted. A video that was unlinked has none any more. */
export const isSounding = ({ node, linked }: Clip) => node.tag === "audio" || linked

/** What is heard on the lane, muted or not. */
export const sounding = ({ clips }: Lane) => elementsOf(clips.filter(isSounding).map(({ node }) => node))

export const ownersOfLane = ({ clips }: Lane) => elementsOf(clips.map(({ owner }) => owner))

export type LaneProp = "hidden" | "muted"

function allHave(elements: readonly SceneNode[], prop: LaneProp): boolean {
  return elements.length > 0 && elements.every(({ props }) => props[prop])
}

/** Hides or mutes all elements, or shows or unmutes them when all were. Locked ones are left as they are. */
export function planLaneProp(elements: readonly SceneNode[], prop: LaneProp, isLocked: (node: SceneNode) => boolean) {
  const value = allHave(elements, prop) ? undefined : true
  const { free, held } = splitLocked(elements, isLocked)
  const edits = free.flatMap(({ source, keyed }): SetEdit[] => {
    return source === undefined ? [] : [{ kind: "set", source, props: { [prop]: value }, keyed }]
  })
  return { edits, elements: free, value, held }
}

/** Which lane commands mean: the one whose head was pressed last, else that of the selection, else the first. */
export function activeLane(
  shown: { captions: readonly Lane[]; video: readonly Lane[]; audio: readonly Lane[] },
  pressed: string | undefined,
  selected: readonly SceneNode[],
  sides: readonly Lane["side"][] = ["caption", "video", "audio"],
): Lane | undefined {
  const lanes = [...shown.captions, ...shown.video, ...shown.audio].filter(({ side }) => sides.includes(side))
  const isPicked = pickedClip(selected)
  return (
    lanes.find(({ id }) => id === pressed) ??
    lanes.find(({ clips }) => clips.some(({ node }) => isPicked(node))) ??
    lanes.find(({ id }) => id === (sides[0] === "audio" ? "A1" : "V1")) ??
    lanes[0]
  )
}

/** Whether a clip is selected, something in it, or what it is a part of. */
function pickedClip(selected: readonly SceneNode[]): (clip: SceneNode) => boolean {
  const all = new Set(selected)
  const around = new Set(selected.flatMap(holdersOf))
  const isPartOfOne = (clip: SceneNode) =>
    (clip instanceof CutPart && all.has(clip.cut)) || holdersOf(clip).some((holder) => all.has(holder))
  return (clip) => all.has(clip) || around.has(clip) || (all.size > 0 && isPartOfOne(clip))
}

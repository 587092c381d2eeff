import { clipBehind } from "../../../../runtime/draw/transitions"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { EditResult } from "../../../../shared/source/edits"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { wholeClip } from "../../cuts/sound/unlink"
import type { EffectEntry } from "../../elements/effects/catalog"
import { effectLabel, type FitContext, planEffect, refusal } from "../../elements/effects/fitting"
import { splitClones, splitLocked } from "../../lanes/state/guards"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import type { Selection } from "../../project/selection/selection"
import { notify } from "../../ui/toast"

const LOOP_HINT = "A loop's clips share one element. Use unroll to turn the loop into plain elements first."

/** Whether a transition out of this clip would be drawn. */
export function abuts(picture: Picture, node: SceneNode): boolean {
  const spans = picture.spans()
  return spans !== undefined && clipBehind(node, node.parent?.nodeChildren() ?? [], spans) !== undefined
}

const fitting = (picture: Picture, side?: FitContext["side"]): FitContext => ({
  side,
  abuts: (node) => abuts(picture, node),
})

const selectedClips = (selection: Selection) => selection.roots().filter(({ tag }) => tag !== "scene")

/** Whether any of the selected clips could have it. */
export const selectionTakes = ({ selection, picture }: EditorProject, entry: EffectEntry): boolean =>
  selectedClips(selection).some((node) => refusal(entry, node, fitting(picture)) === undefined)

export async function applyToSelection(project: EditorProject, entry: EffectEntry): Promise<void> {
  const nodes = selectedClips(project.selection)
  if (nodes.length === 0) notify("Select a clip first, or drag the effect onto one.", "error")
  else await applyEffect(project, entry, nodes)
}

/** On a selected clip it goes on all that are selected. */
export function applyOnto(
  project: EditorProject,
  entry: EffectEntry,
  node: SceneNode,
  side: FitContext["side"],
): Promise<EditResult | undefined> {
  return applyEffect(
    project,
    entry,
    project.selection.isSelected(node.source) ? selectedClips(project.selection) : [node],
    side,
  )
}

/** Puts an effect on the clips that can have it, and says why others can't. */
async function applyEffect(
  { timeline, picture, edits }: EditorProject,
  entry: EffectEntry,
  nodes: readonly SceneNode[],
  side?: FitContext["side"],
): Promise<EditResult | undefined> {
  const { free, held } = splitLocked(nodes, timeline.isLocked)
  const { loose } = splitClones(
    free.filter(({ keyed }) => !keyed),
    timeline.view()?.tracks().keys,
  )
  // The parts of a cut clip share its effects.
  const clips = [...new Set(loose.map(wholeClip))]
  const refusals = clips.map((clip) => refusal(entry, clip, fitting(picture, side)))
  // The last clip of a row has no next one to lead over to.
  const isBetween = entry.kind === "transition" && refusals.includes(undefined)
  const refused = isBetween ? undefined : refusals.find((each) => each !== undefined)
  const why = held > 0 ? LOCK_HINT : loose.length < free.length ? LOOP_HINT : refused
  if (why !== undefined) notify(why, "error")
  const added = clips.filter((_, i) => refusals[i] === undefined).map((clip) => planEffect(entry, clip))
  return added.length > 0 ? edits.write(added, undefined, effectLabel(entry, added)) : undefined
}

/** Why an effect that is held over the timeline can't be let go there. */
export function dropRefusal(
  { timeline, picture }: EditorProject,
  entry: EffectEntry,
  clip: { node: SceneNode; side: FitContext["side"] } | undefined,
): string | undefined {
  if (!clip) return `Drop ${entry.name} on a clip.`
  if (timeline.isLocked(clip.node)) return LOCK_HINT
  return refusal(entry, wholeClip(clip.node), fitting(picture, clip.side))
}

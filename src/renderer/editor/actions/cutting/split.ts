import { CutPart, cutParts, type SceneNode } from "../../../../runtime/scene/node"
import { counted } from "../../../../shared/numbers"
import { landed } from "../../../../shared/source/address"
import type { Timed } from "../../cuts/clips/timed"
import { clipsToCut, planAddEdit } from "../../cuts/time/add-edit"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import { notify } from "../../ui/toast"
import { inTurn } from "../in-turn"
import { selectedClips } from "../selection/selected"
import { writeCuts } from "../write-cuts"

export interface SplitOptions {
  /** In seconds of the scene; without it the playhead cuts. */
  time?: number
  /** Cuts these alone, as the razor does. */
  nodes?: readonly SceneNode[]
  /** Cuts through all lanes, whatever is selected or targeted. */
  all?: boolean
}

/**
 * Cuts the selected clips in two; without any under the cut, all that are seen on targeted lanes. Selects the second
 * halves.
 */
export function splitAt(project: EditorProject, options: SplitOptions = {}): Promise<unknown> {
  return inTurn((_, time) => split(project, { time, ...options }))(project)
}

async function split(project: EditorProject, { time = 0, nodes, all }: SplitOptions): Promise<void> {
  const timeline = project.timeline.view()
  if (!timeline) return
  const ctx = timeline.model()
  const at = project.picture.snap(time)
  const given = nodes && new Set(nodes.map(({ source }) => source))
  const clips = given
    ? ctx.clips.filter(({ source }) => source !== undefined && given.has(source))
    : clipsToCut(all ? { ...ctx, targeted: () => true } : ctx, at, all ? [] : selectedClips(project.selection, ctx))
  const plan = planAddEdit(ctx, at, clips)
  if (plan.hint) notify(plan.hint, "error")
  if (plan.cuts.length === 0) {
    if (!plan.hint) notify("Nothing to split at the playhead")
    return
  }
  const parts = plan.cuts.flatMap(({ clip }) => secondPart(project.picture, clip) ?? [])
  const result = await writeCuts(project, plan, `Split ${counted(plan.cuts.length, "clip")}`)
  if (result) project.selection.set([...parts, ...landed(result)])
}

/** A part of a cut clip becomes two ranges, and those behind them count on. */
function secondPart(picture: Picture, { source }: Timed): string | undefined {
  const part = source && picture.node(source)
  if (!(part instanceof CutPart)) return undefined
  return `${part.cut.source}~${cutParts(part.cut).indexOf(part) + 1}`
}

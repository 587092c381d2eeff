import { isRecord } from "../../../shared/is-record"
import {
  type Edit,
  type EditResult,
  LOCAL_STATE_ATTRS,
  type Props,
  type RenamedUses,
} from "../../../shared/source/edits"
import { withRenamedUses } from "../../../shared/source/renamed-uses"
import { planInThread } from "../../compiler/thread-calls"
import { describeEdits } from "../../edit/describe-edits"
import { requireFolder } from "../../files/project/missing-folder"
import type { ProjectState } from "../project-state"
import type { ViewState } from "../view-state"
import { ARRANGED, type PlacementChange, type TextChange } from "./undo-history"

export interface EditOptions {
  /** Names the gesture that the batch belongs to: its batches make one undo step. */
  coalesce?: string
  label?: string
  /** The batch is an agent's, which needs not be told of it. */
  agent?: boolean
  /** Its edits belong together: when one is refused, nothing is written. */
  isWhole?: boolean
  /** Changes the asset library first, in the same step; gives what undo needs for it, or nothing for no change. */
  changeLibrary?: () => Promise<unknown>
}

/** Props of a batch that say how the editor shows an element. */
interface LocalProps {
  source: string
  props: Props
}

/** Makes one batch of edits one undo step. It runs in the project's history turn. */
export async function editSource(
  state: ProjectState,
  view: ViewState | undefined,
  batch: readonly Edit[],
  { coalesce, label, agent, isWhole, changeLibrary }: EditOptions,
): Promise<EditResult> {
  // Loaded with the first edit: the parser behind it would hold up the app's start.
  const [{ applyEdits }, { requireWellFormed }] = await Promise.all([
    import("../../edit/apply-edits"),
    import("../../edit/well-formed"),
  ])
  requireWellFormed(batch)
  const { edits, local } = splitLocalProps(batch)
  if (edits.length > 0) await requireFolder(state.record, "nothing was changed")
  const silent = edits.every(({ kind }) => kind === "variable")
  const arrangements = await placementChanges(local, state, view)

  const library = await changeLibrary?.()
  const changes: TextChange[] = []
  const result = await applyEdits(state.dir, edits, {
    plan: planInThread,
    onWrite: (file, after, before) => {
      state.noteOutside(file, before)
      state.markSelf(file, after, { silent, agent })
      changes.push({ file, before, after })
    },
    expect: state.expectWrite,
    isWhole,
  }).catch(async (error) => {
    if (library !== undefined) await state.surroundings.library()?.restore(state.record.id, [library], "before")
    throw error
  })

  if (isWhole && result.skipped.length > 0) return result

  const { renamedUses = {} } = result
  const isRenamed = Object.keys(renamedUses).length > 0
  const placements = isRenamed ? await withNames(arrangements, renamedUses, state, view) : arrangements
  const addressOf = (source: string) => (Object.hasOwn(result.ids, source) ? result.ids[source]! : source)
  if (changes.length > 0 || placements.length > 0 || library !== undefined) {
    state.history.add({
      changes,
      ...(library !== undefined && { library }),
      ...(placements.length > 0 && {
        views: placements.map((change) => ({ ...change, source: addressOf(change.source) })),
      }),
      coalesce,
      ...(agent && { isAgents: true }),
      label: label || describeEdits(edits),
      at: Date.now(),
    })
  }
  if (view) {
    const { id } = state.record
    if (isRenamed) await view.followUses(id, renamedUses)
    for (const [from, to] of Object.entries(result.ids)) await view.rename(id, from, to)
    for (const edit of edits) if (edit.kind === "insert" && edit.copied) await view.copy(id, edit.copied)
    for (const { source, props } of local) await view.set(id, addressOf(source), withRenamedUses(props, renamedUses))
  }
  return result
}

/** Takes out the props that live beside the project, and the edits that hold nothing else. */
export function splitLocalProps(batch: readonly Edit[]): { edits: Edit[]; local: LocalProps[] } {
  const local: LocalProps[] = []
  const edits = batch.flatMap((edit): Edit[] => {
    if (edit.kind !== "set" && edit.kind !== "insert") return [edit]
    const props = Object.entries(edit.props ?? {})
    const own = props.filter(([name]) => LOCAL_STATE_ATTRS.includes(name))
    if (own.length > 0 && edit.kind === "set") local.push({ source: edit.source, props: Object.fromEntries(own) })
    if (edit.kind === "set" && own.length === props.length && edit.text === undefined) return []
    return own.length === 0
      ? [edit]
      : [{ ...edit, props: Object.fromEntries(props.filter((prop) => !own.includes(prop))) }]
  })
  return { edits, local }
}

/** How the batch arranged clips on lanes: the only part of the view that can be undone. */
async function placementChanges(
  local: readonly LocalProps[],
  { record }: ProjectState,
  view: ViewState | undefined,
): Promise<PlacementChange[]> {
  const moves = local.filter(({ props }) => "tracks" in props)
  if (moves.length === 0) return []
  const now = (await view?.get(record.id)) ?? {}
  return moves.map(({ source, props }) => ({
    source,
    before: arranged(now[source]?.tracks),
    after: arranged(props.tracks),
  }))
}

/** The same once uses of components have other names: clips that nobody moved go by those, too. */
async function withNames(
  placements: readonly PlacementChange[],
  renamed: RenamedUses,
  { record }: ProjectState,
  view: ViewState | undefined,
): Promise<PlacementChange[]> {
  const scenes = new Set(placements.map(({ source }) => source))
  const others = Object.entries((await view?.get(record.id)) ?? {}).flatMap(([source, { tracks }]) => {
    const [before, after] = [arranged(tracks), withRenamedUses(arranged(tracks), renamed)]
    return scenes.has(source) || JSON.stringify(before) === JSON.stringify(after) ? [] : { source, before, after }
  })
  return [...placements.map((change) => ({ ...change, after: withRenamedUses(change.after, renamed) })), ...others]
}

function arranged(tracks: unknown): Record<string, unknown> {
  const shown = Object.entries(isRecord(tracks) ? tracks : {})
  return Object.fromEntries(shown.filter(([name, value]) => ARRANGED.includes(name) && value != null))
}

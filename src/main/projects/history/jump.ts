import { basename } from "node:path"
import { isRecord } from "../../../shared/is-record"
import { replaceFiles } from "../../files/changes/replace-files"
import type { ProjectState } from "../project-state"
import { readText } from "../source/known-files"
import type { ViewState } from "../view-state"
import { ARRANGED, landing, type PlacementChange, type UndoStep } from "./undo-history"

/**
 * Goes through several steps of history at once, back when the count is negative. Every file is checked before one is
 * written, and written once. It runs in the project's history turn; false when there is nothing to go to.
 */
export async function jump(state: ProjectState, view: ViewState | undefined, count: number): Promise<boolean> {
  const kind = count < 0 ? "undo" : "redo"
  // Whoever writes the source may end the history, so it is looked at and moved in one turn.
  const gone = await state.sourceTurn(async () => {
    const steps = state.history.ahead(count)
    if (!steps) return undefined
    const isTextChanged = await writeTexts(state, steps, kind)
    state.history.moved(count)
    return { steps, isTextChanged }
  })
  if (!gone) return false

  const placements = gone.steps.flatMap(({ views = [] }) => (kind === "undo" ? views.toReversed() : views))
  for (const change of placements) await place(state, view, change, kind)
  if (!gone.isTextChanged && placements.length > 0) state.surroundings.emit("compiled", state.record.id)
  return true
}

/** Puts back the texts and what changed in the library, both or neither. */
async function writeTexts(state: ProjectState, steps: readonly UndoStep[], kind: "undo" | "redo"): Promise<boolean> {
  const files = [...new Set(steps.flatMap(({ changes }) => changes.map(({ file }) => file)))]
  const onDisk = new Map(await Promise.all(files.map(async (file) => [file, await readText(file)] as const)))
  const end = landing(steps, kind, onDisk)
  const changed = (file: string) => {
    state.history.clear()
    return new Error(`${basename(file)} changed since that edit; undo history was cleared`)
  }
  if ("changed" in end) throw changed(end.changed)
  const writes = [...end.texts].map(([path, text]) => ({ path, text, before: onDisk.get(path) ?? null }))

  const library = steps.flatMap((step) => (step.library === undefined ? [] : [step.library]))
  const restore = async (changes: unknown[], side: "before" | "after") => {
    if (changes.length > 0) await state.surroundings.library()?.restore(state.record.id, changes, side)
  }
  await restore(library, kind === "undo" ? "before" : "after")
  try {
    await replaceFiles(state.dir, writes, changed, state.expectWrite)
  } catch (error) {
    await restore(library.toReversed(), kind === "undo" ? "after" : "before")
    throw error
  }
  for (const { path, text } of writes) state.markSelf(path, text)
  return writes.length > 0
}

/** Only how clips are arranged moves through history; lanes that were locked or named since stay so. */
async function place(
  { record }: ProjectState,
  view: ViewState | undefined,
  { source, before, after }: PlacementChange,
  kind: "undo" | "redo",
): Promise<void> {
  const now = (await view?.get(record.id))?.[source]?.tracks
  const kept = Object.entries(isRecord(now) ? now : {}).filter(([name]) => !ARRANGED.includes(name))
  const tracks = { ...Object.fromEntries(kept), ...(kind === "undo" ? before : after) }
  await view?.set(record.id, source, { tracks: Object.keys(tracks).length > 0 ? tracks : null })
}

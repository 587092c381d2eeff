import { Failure } from "../../shared/failure"
import { splitAddress } from "../../shared/source/address"
import type { Address, Edit, EditResult, RenamedUses, SetEdit } from "../../shared/source/edits"
import { renamedAddress } from "../../shared/source/renamed-uses"
import { Batch, InLoop, Skip } from "./batch"
import { followUses } from "./components/renamed-uses"
import { ComputedTiming, set } from "./elements/props"
import { insert, move, pass, remove, wrap } from "./elements/structure"
import { canUnroll, unroll } from "./elements/unroll"
import { unwrap } from "./elements/unwrap"
import { keep } from "./keep/keep"
import { mintPositional } from "./positional-ids"
import { firstLine, UnparseableError } from "./source/file"
import { type ChangedFile, type PassOver, SourceWriter } from "./source/writer"
import { variable } from "./variable"

/** A batch of edits of elements and variables in a project's source. */
export interface PlanJob {
  dir: string
  edits: readonly Edit[]
  /** What earlier edits of the same batch have made of files. */
  begun?: readonly ChangedFile[]
}

/** What the batch comes to. Nothing is written yet. */
export interface EditPlan extends Omit<EditResult, "files"> {
  changed: ChangedFile[]
  /** Sets that go to the overrides. */
  beside?: SetEdit[]
  /** Why the batch fails as a whole. */
  failure?: Pick<Failure, "code" | "message">
}

/** Reads the source, and works out what a batch changes in it. An edit that can't be made is left out and named. */
export async function planEdits({ dir, edits, begun }: PlanJob, passOver?: PassOver): Promise<EditPlan> {
  const writer = new SourceWriter(dir, passOver, begun)
  const leaving = edits.flatMap((edit) => (edit.kind === "remove" && !edit.mayStay ? edit.source : []))
  const batch = new Batch(writer, leaving)
  const skipped: string[] = []
  let renamedUses: RenamedUses = {}
  try {
    await mintPositional(batch, edits)
    const renamed = await followUses(batch, edits)
    for (const edit of edits) skipped.push(...(await makeEdit(batch, edit)))
    skipped.push(...writer.flushAll())
    renamedUses = renamed()
  } catch (error) {
    // Only its words get from thread to thread.
    const { code, message } = error instanceof Failure ? error : new Failure("failed", (error as Error).message)
    return { skipped, inserted: [], ids: {}, changed: [], failure: { code, message } }
  }
  const isWritten = (address: Address) => !writer.isBroken(splitAddress(address)!.path)
  const now = (address: Address) => renamedAddress(address, renamedUses)
  const beside = batch.beside.map((edit) => ({ ...edit, source: now(edit.source) }))
  return {
    skipped,
    inserted: batch.inserted.filter(isWritten).map(now),
    ids: Object.fromEntries([...batch.ids].flatMap(([given, to]) => (isWritten(to) ? [[given, now(to)]] : []))),
    changed: writer.changed(),
    ...(Object.keys(renamedUses).length > 0 && { renamedUses }),
    ...(beside.length > 0 && { beside }),
    ...(batch.replaced.length > 0 && { replaced: batch.replaced }),
    ...(batch.inLoops.length > 0 && { inLoops: batch.inLoops }),
    ...(batch.hasFixedLoop && { hasFixedLoop: true }),
  }
}

/** Makes one edit, and returns an entry for each that can't be made: this one, or all of a file that it breaks. */
async function makeEdit(batch: Batch, edit: Edit): Promise<string[]> {
  const { writer, reached } = batch
  const label = labelOf(edit)
  const lost = batch.canWait(edit) ? [] : writer.flushAll()
  reached.clear()
  try {
    await make(batch, edit)
    writer.note(label, reached)
    return lost
  } catch (error) {
    if (error instanceof Skip) {
      if ("mayStay" in edit && edit.mayStay) return lost
      const entry = error.reason ? `${label} (${error.reason})` : label
      if (error instanceof InLoop) {
        batch.inLoops.push(entry)
        batch.hasFixedLoop ||= !error.found || !canUnroll(error.found)
      }
      return [...lost, entry]
    }
    if (error instanceof ComputedTiming) throw error
    const others = writer.fail(...reached)
    if (error instanceof UnparseableError) {
      return [...lost, ...[...others, label].map((each) => `${each} (${error.message})`)]
    }
    return [...lost, `${label} (${firstLine(error)})`, ...others.map((other) => `${other} (discarded with its file)`)]
  }
}

async function make(batch: Batch, edit: Edit): Promise<void> {
  switch (edit.kind) {
    case "set":
      return set(batch, edit)
    case "variable":
      return variable(batch, edit)
    case "remove":
      return remove(batch, edit)
    case "insert":
      return insert(batch, edit)
    case "move":
      return edit.mayStay ? pass(batch, edit) : move(batch, edit)
    case "wrap":
      return wrap(batch, edit)
    case "unwrap":
      return unwrap(batch, edit)
    case "unroll":
      return unroll(batch, edit)
    case "keep":
      return keep(batch, edit)
    default:
      throw new Skip("unknown edit")
  }
}

function labelOf(edit: Edit): string {
  switch (edit.kind) {
    case "insert":
      return `${edit.parent} (insert)`
    case "wrap":
      return edit.sources.join(", ") || "wrap"
    case "variable":
      return `${edit.file}:${edit.name}`
    default:
      return edit.source
  }
}

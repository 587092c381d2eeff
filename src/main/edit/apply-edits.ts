import type { Address, Edit, EditResult } from "../../shared/source/edits"
import { serial } from "../files/serial"
import { Batch, Skip, splitAddress } from "./batch"
import { ComputedTiming, set } from "./elements/props"
import { insert, move, remove, wrap } from "./elements/structure"
import { unroll } from "./elements/unroll"
import { unwrap } from "./elements/unwrap"
import { keep } from "./keep/keep"
import { isKeyed, overridesWrite } from "./overrides"
import { mintPositional } from "./positional-ids"
import { firstLine, UnparseableError } from "./source/file"
import { SourceWriter, StaleSourceError } from "./source/writer"
import { variable } from "./variable"

/** Told of every file once all of them are written, with the text that it held before ("" for a new one). */
type OnWrite = (path: string, text: string, before: string) => void

const ATTEMPTS = 3

/**
 * Makes a batch of edits in a project's source. All files that it changes are written, or none. An edit that can't be
 * made is left out and named in the result. `expect` hears of each text just before it lands.
 */
export function applyEdits(
  dir: string,
  edits: readonly Edit[],
  onWrite?: OnWrite,
  expect?: (path: string, text: string | null) => void,
): Promise<EditResult> {
  return serial(dir, async () => {
    for (let attempt = 1; ; attempt++) {
      try {
        return await attemptEdits(dir, edits, onWrite, expect)
      } catch (error) {
        // Somebody saved meanwhile: the edits are made again, in what they left.
        if (!(error instanceof StaleSourceError) || attempt === ATTEMPTS) throw error
      }
    }
  })
}

async function attemptEdits(
  dir: string,
  edits: readonly Edit[],
  onWrite?: OnWrite,
  expect?: (path: string, text: string | null) => void,
): Promise<EditResult> {
  const keyed = edits.filter(isKeyed)
  const plain = edits.filter((edit) => !isKeyed(edit))
  const { skipped, write } = keyed.length > 0 ? await overridesWrite(dir, keyed) : { skipped: [] }
  const writer = new SourceWriter(dir)
  const batch = new Batch(writer)
  await mintPositional(batch, plain)
  for (const edit of plain) skipped.push(...(await makeEdit(batch, edit)))
  skipped.push(...writer.flushAll())
  const files = await writer.save(write ? [write] : [], onWrite, expect)
  const isWritten = (address: Address) => !writer.isBroken(splitAddress(address)!.path)
  return {
    skipped,
    inserted: batch.inserted.filter(isWritten),
    ids: Object.fromEntries([...batch.ids].filter(([, address]) => isWritten(address))),
    files,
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
    if (error instanceof Skip) return [...lost, error.reason ? `${label} (${error.reason})` : label]
    if (error instanceof StaleSourceError || error instanceof ComputedTiming) throw error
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
      return move(batch, edit)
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

import { addressOf, numberIn, splitAddress } from "../../shared/source/address"
import type { Edit } from "../../shared/source/edits"
import { newAttributes } from "./attributes"
import { addressesIn, type Batch } from "./batch"
import { freshId } from "./markup"
import type { SourceFile } from "./source/file"
import type { Splice } from "./source/splice"
import { attribute, isElement, loopOf } from "./source/tree"

/**
 * Makes the numbers in a batch's addresses hold: they count what was in the files as read, whatever the batch itself
 * puts in or takes away. Elements that can have an id get one, and answer to their number with it.
 */
export async function mintPositional(batch: Batch, edits: readonly Edit[]): Promise<void> {
  const named = new Map<string, Set<string>>()
  for (const address of edits.flatMap(addressesIn)) {
    const { path, id } = splitAddress(address ?? "") ?? {}
    const number = id && numberIn(id)
    if (path && number) named.set(path, (named.get(path) ?? new Set()).add(number))
  }
  for (const [path, numbers] of named) {
    const file = await batch.writer.file(path)
    if (file) mintIn(batch, file, path, numbers)
  }
}

function mintIn(batch: Batch, file: SourceFile, path: string, numbers: ReadonlySet<string>): void {
  const used = file.tree.ids()
  const splices: Splice[] = []
  for (const number of numbers) {
    const place = file.numbered(number)
    file.pin(number)
    if (isElement(place) && !attribute(place, "id") && !loopOf(place)) {
      const id = freshId(used)
      splices.push(newAttributes(place, [`id="${id}"`]))
      batch.ids.set(addressOf(path, number), addressOf(file.path, id))
    }
  }
  if (splices.length === 0) return
  file.change(splices)
  batch.writer.note(`${file.path} (ids)`, [file.path])
}

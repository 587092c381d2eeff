// The use of a component is known by its place ("Card 2 in intro"), and both addresses and overrides go by that. When others
// come and go before it, the name moves on, and what is said of it has to follow. Until a batch is done, each use has the
// name that it had before.

import { splitAddress } from "../../../shared/source/address"
import type { Edit, RenamedUses } from "../../../shared/source/edits"
import { propSplices } from "../attributes"
import { addressesIn, type Batch } from "../batch"
import type { SourceFile } from "../source/file"
import { literalId } from "../source/tree"
import { useNames } from "./use-names"

interface Use {
  name: string
  text: string
}

const ENTRY = "index.tsx"
const STAYING: ReadonlySet<Edit["kind"]> = new Set(["set", "keep", "variable"])

/** Begins to follow the uses in the files of a batch; gives the operation that ends it and tells what became of them. */
export async function followUses(batch: Batch, edits: readonly Edit[]): Promise<() => RenamedUses> {
  // The others leave all uses in their places. To read their files anew at the end would cost as much as the edits.
  const moving = edits.filter(({ kind }) => !STAYING.has(kind))
  if (moving.length === 0) return () => ({})
  const paths = moving.flatMap(addressesIn).flatMap((address) => splitAddress(address ?? "")?.path ?? [])
  const followed = new Map<SourceFile, Use[]>()
  for (const path of new Set([ENTRY, ...paths])) {
    const file = await batch.writer.file(path)
    const uses = file && !followed.has(file) ? followIn(file) : []
    if (file && uses.length > 0) followed.set(file, uses)
  }
  return () => {
    for (const { file, id } of batch.newUses) {
      const [use] = file.tree.withId(id)
      if (!use) continue
      followed.set(file, [...(followed.get(file) ?? []), { name: id, text: "" }])
      file.change(propSplices(file.tree, use, { id: undefined }))
    }
    return Object.assign({}, ...Array.from(followed, ([file, uses]) => renamedIn(file, uses)))
  }
}

/** Follows the uses that are known by their places. */
function followIn(file: SourceFile): Use[] {
  return placesIn(file).map(({ name, at, text }) => {
    file.follow(name, at)
    return { name, text }
  })
}

function placesIn({ tree }: SourceFile): (Use & { at: number })[] {
  const names = useNames(tree)
  return tree.elements.flatMap((element) => {
    const name = names.get(element.node)
    if (name === undefined || name === literalId(element)) return []
    return { name, at: element.node.start!, text: tree.source(element.node) }
  })
}

function renamedIn(file: SourceFile, before: readonly Use[]): RenamedUses {
  const now = new Set(placesIn(file))
  const take = (test: (use: Use & { at: number }) => boolean): string | null => {
    const found = [...now].find(test)
    if (found) now.delete(found)
    return found?.name ?? null
  }
  const staying = before.map((use) => {
    const at = file.followed(use.name)
    return { ...use, next: at === undefined ? null : take((other) => other.at === at) }
  })
  // What was moved or put into a group is written anew, in the same words.
  const all = staying.map(({ name, text, next }) => [name, next ?? take((other) => other.text === text)] as const)
  return Object.fromEntries(all.filter(([name, next]) => name !== next))
}

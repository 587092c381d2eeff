// The use of a component is known by its place ("Card 2 in intro"), and what overrides say of it goes by that. When others
// come and go before it, the name moves on, and what is said has to follow.

import type { Edit } from "../../../shared/source/edits"
import { splitAddress } from "../address"
import { addressesIn, type Batch } from "../batch"
import type { SourceFile } from "../source/file"
import { literalId } from "../source/tree"
import { useNames } from "./use-names"

/** Names that places had before a batch, with those that they have now; nothing for uses that are gone. */
export type RenamedUses = Record<string, string | null>

const ENTRY = "index.tsx"
const STAYING: ReadonlySet<Edit["kind"]> = new Set(["set", "keep", "variable"])

/** Begins to follow the uses in the files of a batch; gives the operation that tells what became of them. */
export async function followUses(batch: Batch, edits: readonly Edit[]): Promise<() => RenamedUses> {
  if (edits.every(({ kind }) => STAYING.has(kind))) return () => ({})
  const paths = edits.flatMap(addressesIn).flatMap((address) => splitAddress(address ?? "")?.path ?? [])
  const files = await Promise.all([...new Set([ENTRY, ...paths])].map((path) => batch.writer.file(path)))
  const followed = files.flatMap((file) => (file ? [{ file, uses: placesIn(file) }] : []))
  for (const { file, uses } of followed) for (const { name, at } of uses) file.follow(name, at)
  return () => Object.assign({}, ...followed.map(({ file, uses }) => renamedIn(file, uses)))
}

interface Use {
  name: string
  at: number
  text: string
}

/** The uses that are known by their places. */
function placesIn({ tree }: SourceFile): Use[] {
  const names = useNames(tree)
  return tree.elements.flatMap((element) => {
    const name = names.get(element.node)
    if (name === undefined || name === literalId(element)) return []
    return { name, at: element.node.start!, text: tree.source(element.node) }
  })
}

function renamedIn(file: SourceFile, before: readonly Use[]): RenamedUses {
  const now = new Set(placesIn(file))
  const take = (test: (use: Use) => boolean): string | null => {
    const found = [...now].find(test)
    if (found) now.delete(found)
    return found?.name ?? null
  }
  const staying = before.map(({ name }) => {
    const at = file.followed(name)
    return [name, at === undefined ? null : take((use) => use.at === at)] as const
  })
  // What was moved or put into a group is written anew, in the same words.
  const all = staying.map(([name, next], i) => [name, next ?? take(({ text }) => text === before[i]!.text)] as const)
  return Object.fromEntries(all.filter(([name, next]) => name !== next))
}

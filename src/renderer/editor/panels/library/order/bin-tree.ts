import { groupBy } from "../../../../../shared/group-by"
import type { Asset, Bin } from "../../../../../shared/media/library"
import { byName } from "../../../ui/lists/by-name"
import { type AssetSort, NAME_SORT, sortAssets } from "./sort-assets"

// A library's files as they lie in bins. No bin stands for the library's root.

export type BinId = string | undefined

/** The bins directly in a bin, by name. */
function childBins(bins: readonly Bin[], parent: BinId): Bin[] {
  return bins.filter((bin) => bin.parent === parent).sort((a, b) => byName(a.name, b.name))
}

/** The bins from the root down to this one. */
export function binPath(bins: readonly Bin[], id: BinId): Bin[] {
  const bin = bins.find((bin) => bin.id === id)
  return bin ? [...binPath(bins, bin.parent), bin] : []
}

/** A bin and all that lie somewhere under it. */
export function binTree(bins: readonly Bin[], id: BinId): Set<BinId> {
  const tree = new Set<BinId>([id])
  const children = groupBy(bins, ({ parent }) => parent)
  for (const reached of tree) for (const bin of children.get(reached) ?? []) tree.add(bin.id)
  return tree
}

/** Tells how many files lie in a bin or somewhere under it. */
export function countIn(bins: readonly Bin[], assets: readonly Asset[]): (bin: BinId) => number {
  const direct = groupBy(assets, ({ bin }) => bin)
  const children = groupBy(bins, ({ parent }) => parent)
  const counts = new Map<BinId, number>()
  const count = (id: BinId): number => {
    const known = counts.get(id)
    if (known !== undefined) return known
    const below = (children.get(id) ?? []).reduce((sum, bin) => sum + count(bin.id), 0)
    const all = (direct.get(id)?.length ?? 0) + below
    counts.set(id, all)
    return all
  }
  return count
}

/** `depth` counts how far under the bin in view a row lies. */
export type ListRow = { depth: number } & ({ bin: Bin; asset?: undefined } | { asset: Asset; bin?: undefined })

/** What a row is called, whatever is learnt of its file. */
export const rowKey = ({ bin, asset }: ListRow): string => (bin ? `bin:${bin.id}` : asset.path)

/** What the list shows of a bin: bins first, with what is in those that are open, then the files. */
export function listRows(
  bins: readonly Bin[],
  assets: readonly Asset[],
  bin: BinId,
  open: ReadonlySet<string>,
  sort: AssetSort = NAME_SORT,
): ListRow[] {
  const files = groupBy(assets, (asset) => asset.bin)
  const rowsOf = (id: BinId, depth: number): ListRow[] => [
    ...childBins(bins, id).flatMap((bin) => [{ bin, depth }, ...(open.has(bin.id) ? rowsOf(bin.id, depth + 1) : [])]),
    ...sortAssets(files.get(id) ?? [], sort).map((asset) => ({ asset, depth })),
  ]
  return rowsOf(bin, 0)
}

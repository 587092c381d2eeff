import type { AssetKind } from "../../../../../shared/media/assets"
import type { Asset, Bin } from "../../../../../shared/media/library"
import { type BinId, binTree } from "./bin-tree"
import { type AssetSort, NAME_SORT, sortAssets } from "./sort-assets"

export type KindFilter = AssetKind | "all"

const KIND_ORDER: readonly AssetKind[] = ["video", "audio", "image", "sequence", "lottie", "transcript", "other"]

/** The files in a bin and under it whose path, folders included, contains the query. */
export function searchAssets(
  bins: readonly Bin[],
  assets: readonly Asset[],
  { bin, query, kind }: { bin: BinId; query: string; kind: KindFilter },
  sort: AssetSort = NAME_SORT,
): Asset[] {
  const tree = binTree(bins, bin)
  const words = searched(query.trim())
  const isFound = (asset: Asset) =>
    tree.has(asset.bin) && (kind === "all" || asset.kind === kind) && searched(asset.path).includes(words)
  return sortAssets(assets.filter(isFound), sort)
}

/** A Mac writes "é" as two characters, keyboards as one. */
const searched = (text: string) => text.normalize().toLowerCase()

/** The kinds of the files, always in the same order. */
export function kindsIn(assets: readonly Pick<Asset, "kind">[]): AssetKind[] {
  const kinds = new Set(assets.map(({ kind }) => kind))
  return KIND_ORDER.filter((kind) => kinds.has(kind))
}

/** `shown` counts what a search finds. */
export function countLabel(total: number, { shown, selected }: { shown?: number; selected: number }): string {
  if (selected > 0) return `${selected} of ${total} selected`
  const items = total === 1 ? "1 item" : `${total} items`
  return shown === undefined ? items : `${shown} of ${items}`
}

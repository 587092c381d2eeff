/*
 * Orders the library's files by one column and turns that choice into text and back. sortAssets
 * works out a name and a value per file first, then compares only those, so sortValue decides what
 * a column means and when a file has nothing to show for it. A new key must go into SORT_KEYS,
 * from which the type and the reading of stored text both follow.
 */
import type { Asset } from "../../../../../shared/media/library"
import { srcFileName } from "../../../../../shared/media/src-name"
import { codecName } from "../../../elements/media-facts"
import { byName } from "../../../ui/lists/by-name"

const SORT_KEYS = ["name", "duration", "fps", "size", "codec", "audio", "modified"] as const

export type SortKey = (typeof SORT_KEYS)[number]

export interface AssetSort {
  key: SortKey
  isDescending: boolean
}

export const NAME_SORT: AssetSort = { key: "name", isDescending: false }

/** Files without the value come last whichever way, and among equals the names decide. */
export function sortAssets(assets: readonly Asset[], { key, isDescending }: AssetSort): Asset[] {
  const rows = assets.map((asset) => ({ asset, name: assetName(asset), value: sortValue(asset, key) }))
  const direction = isDescending ? -1 : 1
  rows.sort((a, b) => {
    // Decided before direction is applied, or a descending sort would bring the empty ones to the
    // top.
    if ((a.value === undefined) !== (b.value === undefined)) return a.value === undefined ? 1 : -1
    // The names stay outside the direction: files of equal value run from A to Z in a descending
    // sort too.
    return direction * compare(a.value, b.value) || byName(a.name, b.name)
  })
  return rows.map(({ asset }) => asset)
}

/** The sort that was stored, such as "-modified"; by name for any other text. */
export function readSort(text: string): AssetSort {
  const isDescending = text.startsWith("-")
  const key = SORT_KEYS.find((key) => key === text.slice(isDescending ? 1 : 0))
  return key ? { key, isDescending } : NAME_SORT
}

export function writeSort({ key, isDescending }: AssetSort): string {
  return isDescending ? `-${key}` : key
}

/** A click on the head of the sorted column turns it round. */
export function nextSort(sort: AssetSort, key: SortKey): AssetSort {
  // From "name" ascending, a click on "name" gives descending and a click on "fps" gives "fps"
  // ascending.
  return { key, isDescending: sort.key === key && !sort.isDescending }
}

export function assetName({ path }: Pick<Asset, "path">): string {
  return srcFileName(path)
}

function sortValue(asset: Asset, key: SortKey): string | number | undefined {
  const { kind, probed = {}, modified } = asset
  const { duration, width, height, fps, codec, audioCodec, sampleRate, channels } = probed
  switch (key) {
    case "name":
      return assetName(asset)
    case "duration":
      return kind === "image" ? undefined : duration
    case "fps":
      return fps
    case "size":
      // Counts pixels, so 1920 by 1080 sorts as 2073600.
      return width && height ? width * height : undefined
    case "codec":
      return codecName(codec ?? audioCodec) || undefined
    case "audio":
      // The rate weighs more than the channels: 48000 with 2 channels gives 4800002, just after
      // mono's 4800001.
      return sampleRate || channels ? (sampleRate ?? 0) * 100 + (channels ?? 0) : undefined
    case "modified":
      return modified
  }
}

function compare(a: string | number | undefined, b: string | number | undefined): number {
  if (typeof a === "string" && typeof b === "string") return byName(a, b)
  return typeof a === "number" && typeof b === "number" ? a - b : 0
}

/*
 * Words what the library says of a file: the labels of the kind filter, the end of a name that has
 * to stay visible, and the tip of a row.
 */
import type { AssetKind } from "../../../../../shared/media/assets"
import type { Asset, AssetRights } from "../../../../../shared/media/library"
import { parseAddress } from "../../../../../shared/media/src-name"
import { assetItem } from "../../../monitor/source/source-item"

export const KIND_LABELS: Readonly<Record<AssetKind | "all", string>> = {
  all: "All",
  video: "Video",
  audio: "Audio",
  image: "Image",
  sequence: "Sequence",
  lottie: "Lottie",
  transcript: "Captions",
  other: "Other",
}

/** The number that tells takes apart, with the file's ending; nothing where the name has none. */
export function numberedEnd(name: string): string {
  // The match must reach the end of the name and takes at most four digits, so "clip12345.mp4"
  // gives "2345.mp4". "interview.mp4" matches with no digits, which the next line turns into an
  // empty end.
  const [end = "", number] = /(\d{0,4})(?:\.[a-z]\w{0,4})?$/i.exec(name) ?? []
  return number ? end : ""
}

/** What a file's tip says. */
export function assetTip(asset: Asset): string {
  const { path, source, offline, rights } = asset
  if (offline) {
    return `Media offline: ${source} was moved, renamed or deleted.${rightsLine(rights)}\nDouble-click, or right-click and choose Relink, to find it`
  }
  const address = parseAddress(path) ? `${path}\n` : ""
  // The same test decides in the panel's `use` whether a double-click opens the file or adds it,
  // so tip and action agree.
  const use = assetItem(asset)
    ? "Double-click to open in the Source monitor; drag onto the monitor or timeline to add; right-click for more"
    : "Double-click or drag onto the monitor or timeline to add; right-click for more"
  return `${address}${source}${rightsLine(rights)}\n${use}`
}

function rightsLine(rights: AssetRights | undefined): string {
  if (!rights) return ""
  // Tested before the attribution, which is therefore not shown for unknown rights.
  if (rights.license === "unknown") return `\nRights unknown: ${rights.sourceUrl || "no source"}`
  return `\n${rights.attribution || rights.license}`
}

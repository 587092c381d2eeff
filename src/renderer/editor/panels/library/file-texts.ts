/*
 * Gives the words for library files: a label for each kind, and a tip that tells a file's source,
 * its rights and what can be done with it.
 */
import type { AssetKind } from "../../../../shared/media/assets"
import type { Asset, AssetRights } from "../../../../shared/media/library"
import { parseAddress } from "../../../../shared/media/src-name"

/**
 * The Record type demands every key, so a new AssetKind does not compile until it has a label
 * here.
 */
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

/** What a file's tip says. */
export function assetTip({ path, source, offline, rights }: Asset): string {
  if (offline) {
    return `Media offline: ${source} was moved, renamed or deleted.${rightsLine(rights)}\nDouble-click, or right-click and choose Relink, to find it`
  }
  const address = parseAddress(path) ? `${path}\n` : ""
  return `${address}${source}${rightsLine(rights)}\nDouble-click or drag onto the monitor or timeline to add; right-click for more`
}

function rightsLine(rights: AssetRights | undefined): string {
  if (!rights) return ""
  // An unknown license is reported even when there is an attribution; otherwise the attribution
  // goes before the license.
  if (rights.license === "unknown") return `\nRights unknown: ${rights.sourceUrl || "no source"}`
  return `\n${rights.attribution || rights.license}`
}

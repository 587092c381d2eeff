import { extname, join, parse, relative } from "node:path"
import type { ProbeResult } from "../../../shared/media/probe"
import { sha256 } from "../../files/content/sums"
import { isBelow } from "../../files/paths"

// Where the cleaned file of a recording lies. No two recordings share one: cameras count their files anew on each card.

const LOSSLESS = new Set([".wav", ".wave", ".aif", ".aiff", ".flac"])
const VIDEO_KEPT = new Set([".mp4", ".mov", ".m4v", ".mkv", ".webm"])

const SUFFIX = ".clean"

/** Also of one that found its name taken. */
export const isCleaned = (source: string) => /\.clean( \d+)?$/.test(parse(source).name)

/** What the cleaned file of a recording ends in. */
export function cleanedExtension(source: string, { type }: Pick<ProbeResult, "type">): string {
  const extension = extname(source).toLowerCase()
  if (type === "video") return VIDEO_KEPT.has(extension) ? extension : ".mp4"
  return LOSSLESS.has(extension) ? ".flac" : ".m4a"
}

/** The path in a library: in a folder as the recording's own, or with a mark of its place for one from elsewhere. */
export function cleanedPath(assets: string, source: string, extension: string): string {
  const { dir, name, base, ext } = parse(source)
  // Where several kinds of files become one, only the usual one goes without saying.
  const usual = extension === ".flac" ? ".wav" : extension
  const own = ext.toLowerCase() === usual ? name : base
  if (isBelow(assets, source)) return join("clean", relative(assets, dir), `${own}${SUFFIX}${extension}`)
  const place = sha256(dir).slice(0, 6)
  return join("clean", `${own}-${place}${SUFFIX}${extension}`)
}

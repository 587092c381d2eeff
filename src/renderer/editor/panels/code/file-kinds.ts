// How a project's file opens, and its icon: both judged by its name alone.

import type { IconName } from "../../ui/icon"

export type TextLang =
  "typescript" | "tsx" | "javascript" | "jsx" | "json" | "markdown" | "yaml" | "css" | "html" | "plain"

export type FileView = { kind: "text"; lang: TextLang } | { kind: "image" | "video" | "audio" | "binary" }

/**
 * fileView looks here before LANGS, so "svg" opens as an image and not as text.
 */
const VIEWS: Record<"image" | "video" | "audio" | "binary", string> = {
  image: "png jpg jpeg gif webp svg bmp ico avif",
  video: "mp4 mov m4v webm",
  audio: "mp3 wav m4a aac flac ogg opus",
  binary:
    "ttf otf woff woff2 zip gz tgz bz2 xz 7z rar tar pdf exe dll so dylib bin wasm onnx sqlite db mkv avi psd heic tif tiff",
}

const LANGS: Record<Exclude<TextLang, "plain">, string> = {
  typescript: "ts mts cts",
  tsx: "tsx",
  javascript: "js mjs cjs",
  jsx: "jsx",
  json: "json jsonc",
  markdown: "md markdown",
  yaml: "yml yaml",
  css: "css",
  html: "html htm",
}

/**
 * Turns a table inside out: "ts mts cts" under typescript becomes three entries that each lead to
 * typescript. An extension listed twice in one table would go to the later name.
 */
const byExtension = <Name extends string>(table: Record<Name, string>) =>
  new Map(Object.entries<string>(table).flatMap(([name, list]) => list.split(" ").map((each) => [each, name as Name])))

const viewOf = byExtension(VIEWS)
const langOf = byExtension(LANGS)

export function fileView(path: string): FileView {
  const extension = extensionOf(path)
  const kind = viewOf.get(extension)
  return kind ? { kind } : { kind: "text", lang: langOf.get(extension) ?? "plain" }
}

/** In lower case; empty for names like ".gitignore". */
function extensionOf(path: string): string {
  const name = path.slice(path.lastIndexOf("/") + 1)
  const dot = name.lastIndexOf(".")
  // The last dot counts, so "a.tar.GZ" gives "gz". Without a dot the index is -1, which gives the
  // empty string as well, and fileView then falls back to plain text.
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : ""
}

/**
 * These matter only for extensions that VIEWS calls binary, since fileIcon has returned for the
 * other kinds before it asks here.
 */
const ARCHIVES = new Set("zip gz tgz 7z rar tar".split(" "))
const LANG_ICONS: Partial<Record<TextLang, IconName>> = { json: "json", markdown: "markdown", plain: "file" }

export function fileIcon(path: string): IconName {
  const view = fileView(path)
  if (view.kind === "text") return LANG_ICONS[view.lang] ?? "fileCode"
  if (view.kind !== "binary") return "fileMedia"
  const extension = extensionOf(path)
  if (ARCHIVES.has(extension)) return "fileZip"
  return extension === "pdf" ? "filePdf" : "fileBinary"
}

const UNITS = ["KB", "MB", "GB"]

export function formatBytes(count: number): string {
  if (count < 1024) return `${count} B`
  let value = count / 1024
  let unit = 0
  // Stops at the last unit, so a huge count stays in GB. 1536 bytes become "1.5 KB", 20480 become
  // "20 KB", and 2621440 go round once to "2.5 MB".
  while (value >= 1024 && unit < UNITS.length - 1) {
    value /= 1024
    unit++
  }
  return `${value < 10 ? value.toFixed(1) : Math.round(value)} ${UNITS[unit]}`
}

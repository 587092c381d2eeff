// The file that an export writes: its name follows the format, and a person's own name stays.

import { safeName } from "../../../shared/export/file-name"
import { type ExportConfig, type ExportFormat, FORMAT_IDS, normalizeExport } from "../../../shared/export/settings"
import { HANDOFF_FORMATS, type HandoffFormat } from "../../../shared/handoff/format"

/** Keep Both gave a file another name than the person had chosen. */
export interface KeptBoth {
  chosen: string
  numbered: string
}

const KNOWN = new RegExp(`\\.(${[...FORMAT_IDS, ...HANDOFF_FORMATS].join("|")})$`, "i")

export const withoutExtension = (path: string) => path.replace(KNOWN, "")

/** What only looks like an extension stays: "Ep 1.2" and "Ep 1.3" are two files. */
export function withExtension(path: string, format: ExportFormat | HandoffFormat): string {
  return `${withoutExtension(path.trim()) || "export"}.${format}`
}

/** A numbered name was for the file that was in the way; in another format nothing may be. */
export function pathForFormat(path: string, keptBoth: KeptBoth | undefined, format: ExportFormat): string {
  return withExtension(path === keptBoth?.numbered ? keptBoth.chosen : path, format)
}

/** The exporter believes a path's extension before the settings, so it must be theirs. */
export function settledPath(current: string, settings: ExportConfig, fallback: string): string {
  return withExtension(current || fallback, normalizeExport(settings).format)
}

/** Where a project's exports go, under a name that tells them apart. */
export function defaultStem(folder: string, project: string, scene: string): string {
  const separator = folder.includes("\\") ? "\\" : "/"
  return [folder, "exports", safeName(`${project}-${scene}`)].join(separator)
}

export const fileName = (path: string) => path.slice(lastSeparator(path) + 1)
export const folderOf = (path: string) => path.slice(0, Math.max(0, lastSeparator(path)))

const lastSeparator = (path: string) => Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\"))

/** The end of a text that fits: of a path, the file's name and its nearest folders. */
export function ellipsizeStart(text: string, width: number, measure: (text: string) => number): string {
  if (measure(text) <= width) return text
  const characters = [...text]
  const cut = (dropped: number) => `…${characters.slice(dropped).join("")}`
  let [low, high] = [1, characters.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (measure(cut(middle)) <= width) high = middle
    else low = middle + 1
  }
  return cut(low)
}

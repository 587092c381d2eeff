import { RECORDS_FILE } from "../../../shared/publish/job"
import { TEMP_PREFIX } from "../../files/writing/write-file"

// What the files of a project are to the app, told from their paths.

/** A change of one of these builds the project again. */
export const SOURCE_FILE = /.\.(tsx?|jsx?|mjs|cjs|json)$/

/** A change of one of these is told to agents, with its text. */
export const USER_EDIT_FILE = /\.(jsx?|tsx?|json)$/

/** Packages, builds, outputs and the data of tools: what happens in them concerns nobody. */
const IGNORED_DIRS = new Set(["node_modules", ".git", "cache", ".pelmor", ".opencode", "exports", "dist", ".next"])

type ChangedPart = "nothing" | "skills" | "assets" | "script" | "plan" | "other"

/** Which part of the app a changed path concerns, by its path in the project folder. */
export function changedPart(path: string): ChangedPart {
  const names = path.split(/[\\/]/)
  // The app writes it beside agents, who would be told of each other's edits in it.
  if (path === RECORDS_FILE) return "nothing"
  if (isDownload(path) || names.some((name) => name.startsWith(TEMP_PREFIX))) return "nothing"
  // The library's files are links to these.
  if (names[0] === ".pelmor" && names[1] === "media" && names.length > 2) return "assets"
  // People name folders of media as they like.
  if (names[0] !== "assets" && names.some((name) => IGNORED_DIRS.has(name))) return "nothing"
  if (names[0] === "skills") return "skills"
  if (names[0] === "assets" || path === "assets.yml") return "assets"
  if (path === "package.json") return "plan"
  return path === "script.md" ? "script" : "other"
}

export function isDownload(path: string): boolean {
  return /\.(part|ytdl)$/.test(path)
}

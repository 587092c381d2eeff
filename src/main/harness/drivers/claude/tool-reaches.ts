/*
 * Turns the name and input of a tool call into the paths it would reach, each for reading or
 * writing, in the form that the folder rule takes. Commands go to shellReaches, Glob is read from
 * its path and pattern, and the other tools from the one field that FILE_FIELDS gives them. A tool
 * without an entry there, or a field that is blank or no string, yields an empty list.
 */
import type { Access } from "../../../calls/named-files"
import type { Reach } from "../../folder-rule/gate"
import { globRoot, looksAbsolute, looksLikePath, shellReaches } from "../../folder-rule/shell-reaches"

// The paths that a call of Claude Code's own tools names.

export const COMMAND_TOOLS = ["Bash", "Monitor", "PowerShell"]
export const FOLDER_TOOLS = [
  ...["Read", "Write", "Edit", "MultiEdit", "NotebookEdit", "NotebookRead", "Glob", "Grep", "LS"],
  ...COMMAND_TOOLS,
]

const FILE_FIELDS: Record<string, [field: string, access: Access]> = {
  Read: ["file_path", "read"],
  Write: ["file_path", "write"],
  Edit: ["file_path", "write"],
  MultiEdit: ["file_path", "write"],
  NotebookEdit: ["notebook_path", "write"],
  NotebookRead: ["notebook_path", "read"],
  Grep: ["path", "read"],
  LS: ["path", "read"],
}

export function claudeToolReaches(tool: string, input: Record<string, unknown>): Reach[] {
  const text = (field: string) => {
    const value = input[field]
    return typeof value === "string" && value.trim() ? value : undefined
  }
  const command = text("command")
  // There a backslash separates folders and escapes nothing.
  if (tool === "PowerShell") return shellReaches((command ?? "").replaceAll("\\", "/"))
  if (COMMAND_TOOLS.includes(tool)) return shellReaches(command ?? "")
  if (tool === "Glob") return globReaches(text("path"), text("pattern"))
  const [field, access] = FILE_FIELDS[tool] ?? []
  const path = field && text(field)
  return path && access ? [{ path, access }] : []
}

/** A pattern that climbs out counts from where it starts. */
function globReaches(path: string | undefined, pattern = ""): Reach[] {
  const climbs = looksLikePath(pattern)
  // Separators at the end go first: the path "/a//" with a relative pattern gives "/a/" and then
  // the pattern's root. An absolute pattern leaves the path out.
  const root =
    path && !looksAbsolute(pattern) ? `${path.replace(/[\\/]+$/, "")}/${globRoot(pattern)}` : globRoot(pattern)
  return [...(path ? [path] : []), ...(climbs ? [root] : [])].map((found) => ({ path: found, access: "read" }))
}

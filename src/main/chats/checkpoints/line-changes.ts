import { diffLines, formatPatch, OMIT_HEADERS, structuredPatch } from "diff"
import type { FileChange } from "../../../shared/chat/transcript"
import type { FileVersions } from "./snapshot"

// How a turn's changes read: so many lines of each file, and the diff of one.

/** In characters of both texts together: past that no diff is made. */
const DIFF_MAX = 256 * 1024
/** Texts that have so little in common are slow to compare, and nobody reads the result. */
const EDITS_MAX = 5000

export function summarize(files: readonly FileVersions[]): FileChange[] {
  return files.map(({ path, before, after }) => ({
    path,
    status: before === null ? "added" : after === null ? "deleted" : "modified",
    ...lineCounts(before ?? "", after ?? ""),
  }))
}

/** A unified diff from its first hunk on; null when the file is too big to draw one. */
export function patchOf({ path, before, after }: FileVersions): string | null {
  const [was, is] = [before ?? "", after ?? ""]
  if (was.length + is.length > DIFF_MAX) return null
  const patch = structuredPatch(path, path, was, is, undefined, undefined, { context: 3, maxEditLength: EDITS_MAX })
  if (!patch) return null
  return patch.hunks.length === 0 ? "" : formatPatch(patch, OMIT_HEADERS)
}

function lineCounts(before: string, after: string): { added: number; removed: number } {
  if (before.length + after.length > DIFF_MAX) return roughCounts(before, after)
  const lines = (parts: { count: number }[]) => parts.reduce((sum, { count }) => sum + count, 0)
  const parts = diffLines(before, after, { maxEditLength: EDITS_MAX })
  if (!parts) return roughCounts(before, after)
  return { added: lines(parts.filter(({ added }) => added)), removed: lines(parts.filter(({ removed }) => removed)) }
}

/** Lines that only moved don't count. */
function roughCounts(before: string, after: string): { added: number; removed: number } {
  const left = new Map<string, number>()
  for (const line of before.split("\n")) left.set(line, (left.get(line) ?? 0) + 1)
  let added = 0
  for (const line of after.split("\n")) {
    const count = left.get(line) ?? 0
    if (count > 0) left.set(line, count - 1)
    else added++
  }
  return { added, removed: [...left.values()].reduce((sum, count) => sum + count, 0) }
}

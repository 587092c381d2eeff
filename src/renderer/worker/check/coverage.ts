import { EDGE } from "../../../shared/time"
import type { Range } from "../../../shared/worker/findings"

/** Ranges that overlap or touch become one. */
function mergeRanges(ranges: readonly Range[]): Range[] {
  const merged: Range[] = []
  for (const range of ranges.filter(({ start, end }) => end > start).sort((a, b) => a.start - b.start)) {
    const last = merged.at(-1)
    if (last && range.start <= last.end + EDGE) last.end = Math.max(last.end, range.end)
    else merged.push({ ...range })
  }
  return merged
}

/** Where the window has nothing for a frame or longer, in seconds. */
export function gapsIn({ start, end }: Range, covered: readonly Range[], frame: number): Range[] {
  const gaps: Range[] = []
  let from = start
  for (const range of [...mergeRanges(covered), { start: end, end }]) {
    if (range.start - from >= frame - EDGE) gaps.push({ start: from, end: range.start })
    from = Math.max(from, range.end)
  }
  return gaps
}

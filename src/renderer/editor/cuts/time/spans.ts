import { lengthOf, NEAR, type Range } from "../clips/timed"

/** Ranges in order, where those that touch or overlap are one. */
export function merged(ranges: readonly Range[]): Range[] {
  const joined: Range[] = []
  for (const { start, end } of ranges.toSorted((a, b) => a.start - b.start)) {
    const last = joined.at(-1)
    if (last && start <= last.end + NEAR) last.end = Math.max(last.end, end)
    else joined.push({ start, end })
  }
  return joined
}

/** What of the ranges the others leave free. Both are merged. */
export function without(ranges: readonly Range[], others: readonly Range[]): Range[] {
  const free: Range[] = []
  let next = 0
  for (const range of ranges) {
    let at = range.start
    while (next < others.length && others[next]!.end <= range.start + NEAR) next++
    for (let i = next; i < others.length && others[i]!.start < range.end - NEAR; i++) {
      free.push({ start: at, end: others[i]!.start })
      at = others[i]!.end
    }
    free.push({ start: at, end: range.end })
  }
  return free.filter((range) => lengthOf(range) > NEAR)
}

/** From the first of them to the last. */
export function hullOf(ranges: readonly Range[]): Range | undefined {
  if (ranges.length === 0) return undefined
  return ranges.reduce(({ start, end }, range) => ({
    start: Math.min(start, range.start),
    end: Math.max(end, range.end),
  }))
}

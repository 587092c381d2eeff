// A bar below the ruler tells what is known of how each stretch plays.

type Range = readonly [start: number, end: number]

/** Yellow plays live as it should; red lost frames the last time it played. */
export type BarState = "yellow" | "red"

export interface BarSpan {
  start: number
  end: number
  state: BarState
}

export const BAR_LEGENDS: Record<BarState, string> = {
  yellow: "Yellow: expected to play live\nRed: dropped frames the last time it played",
  red: "Red: dropped frames the last time it played\nYellow: expected to play live",
}

/** Where clips play, and where frames were lost, within `from` and `to`. */
export function renderBar(clips: readonly Range[], dropped: readonly Range[], from: number, to: number): BarSpan[] {
  const ranges = { red: merged(dropped), yellow: merged(clips) }
  const inside = [...clips, ...dropped].flat().filter((time) => time > from && time < to)
  const cuts = [...new Set([from, ...inside, to])].sort((a, b) => a - b)
  const covers = { red: covering(ranges.red), yellow: covering(ranges.yellow) }
  const spans: BarSpan[] = []
  for (let i = 1; i < cuts.length; i++) {
    const [start, end] = [cuts[i - 1]!, cuts[i]!]
    const [isRed, isYellow] = [covers.red(start, end), covers.yellow(start, end)]
    const state = isRed ? "red" : isYellow ? "yellow" : undefined
    const last = spans.at(-1)
    if (!state) continue
    if (last?.state === state && last.end === start) last.end = end
    else spans.push({ start, end, state })
  }
  return spans
}

function merged(ranges: readonly Range[]): [number, number][] {
  const joined: [number, number][] = []
  for (const [start, end] of ranges.toSorted((a, b) => a[0] - b[0])) {
    const last = joined.at(-1)
    if (last && start <= last[1]) last[1] = Math.max(last[1], end)
    else joined.push([start, end])
  }
  return joined
}

/** Answers for stretches that come one after the other, so that thousands take one pass. */
function covering(ranges: readonly Range[]): (start: number, end: number) => boolean {
  let next = 0
  return (start, end) => {
    while (next < ranges.length && ranges[next]![1] <= start) next++
    const range = ranges[next]
    return range !== undefined && range[0] <= start && range[1] >= end
  }
}

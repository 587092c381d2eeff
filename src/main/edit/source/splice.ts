/** Replaces the text from `start` up to `end`; an insertion has both at one place. */
export interface Splice {
  start: number
  end: number
  text: string
}

export function insertion(position: number, text: string): Splice {
  return { start: position, end: position, text }
}

/** Applies changes that all refer to the same text. Those that share a start go in in the order given. */
export function applySplices(text: string, splices: readonly Splice[]): string {
  let result = ""
  let at = 0
  for (const splice of splices.toSorted((a, b) => a.start - b.start)) {
    result += text.slice(at, splice.start) + splice.text
    at = Math.max(at, splice.end)
  }
  return result + text.slice(at)
}

/** Whether two changes meet, even at an end, so that the order in which they are made could matter. */
export function clash(a: Splice, b: Splice): boolean {
  const isInsertion = a.start === a.end || b.start === b.end
  return isInsertion ? a.start <= b.end && b.start <= a.end : a.start < b.end && b.start < a.end
}

/** Where a position stands after the changes; nowhere when what stood there was replaced. */
export function shifted(position: number, splices: readonly Splice[]): number | undefined {
  let by = 0
  for (const { start, end, text } of splices) {
    if (end <= position) by += text.length - (end - start)
    else if (start <= position) return undefined
  }
  return position + by
}

const PIECE = 4096

/** The one stretch in which a text became another. */
export function changeBetween(before: string, after: string): Splice {
  const most = Math.min(before.length, after.length)
  let start = 0
  // Most of a text is the same: piece by piece that shows in no time.
  while (start + PIECE <= most && before.startsWith(after.slice(start, start + PIECE), start)) start += PIECE
  while (start < most && before.charCodeAt(start) === after.charCodeAt(start)) start++
  let [end, until] = [before.length, after.length]
  while (Math.min(end, until) - PIECE >= start && before.endsWith(after.slice(until - PIECE, until), end)) {
    end -= PIECE
    until -= PIECE
  }
  while (Math.min(end, until) > start && before.charCodeAt(end - 1) === after.charCodeAt(until - 1)) {
    end--
    until--
  }
  return { start, end, text: after.slice(start, until) }
}

// Ranges of a clip as thin bars in it.

interface Stripe {
  left: number
  width: number
}

/** The ranges in pixels of the clip, as far as they are in view. What is next to another one joins it. */
export function stripes(
  ranges: readonly { start: number; end: number }[],
  x: (time: number) => number,
  [from, to]: readonly [number, number],
): Stripe[] {
  const found: Stripe[] = []
  for (const range of ranges) {
    const [left, right] = [x(range.start), x(range.end)]
    if (right < from || left > to) continue
    const last = found.at(-1)
    if (last && left < last.left + last.width + 1) last.width = Math.max(last.width, right - last.left)
    else found.push({ left, width: Math.max(1, right - left) })
  }
  return found
}

/** The one stretch that turns a text into another. */
export interface Stretch {
  from: number
  to: number
  insert: string
}

export function difference(before: string, after: string): Stretch {
  const shorter = Math.min(before.length, after.length)
  let head = 0
  while (head < shorter && before[head] === after[head]) head++
  let tail = 0
  // The tail stops where the head ended, so no letter counts twice: "aa" to "aaa" gives head 2,
  // tail 0 and "a" inserted at 2.
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++
  return { from: head, to: before.length - tail, insert: after.slice(head, after.length - tail) }
}

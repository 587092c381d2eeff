// A build gives an id to each element that has none, right into the source. For who is typing there that is no news.

import type { Stretch } from "../../../ui/fields/text/text-difference"

export interface Insertion {
  at: number
  text: string
}

const ID = / id="[a-z0-9]+"/y

/** The ids that one text has and the other lacks, by their places in that; nothing when more than ids has changed. */
export function stampedIds(before: string, after: string): Insertion[] | undefined {
  const ids: Insertion[] = []
  let [at, to] = [0, 0]
  while (to < after.length) {
    if (before[at] === after[to]) {
      at++
      to++
      continue
    }
    // The blank before an id can be taken for the one behind it.
    const shift = [0, 1].find((back) => {
      ID.lastIndex = to - back
      return to >= back && ID.test(after) && after.slice(to - back, to) === before.slice(at - back, at)
    })
    if (shift === undefined) return undefined
    at -= shift
    ids.push({ at, text: after.slice(to - shift, ID.lastIndex) })
    to = ID.lastIndex
  }
  return at === before.length ? ids : undefined
}

/** Where insertions go once the stretch has changed; nothing when one lies within. */
export function movedBy({ from, to, insert }: Stretch, insertions: readonly Insertion[]): Insertion[] | undefined {
  if (insertions.some(({ at }) => at > from && at < to)) return undefined
  const by = insert.length - (to - from)
  return insertions.map(({ at, text }) => ({ at: at <= from ? at : at + by, text }))
}

// Of the thousands of clips on a lane, those that are in view.

import { firstAbove } from "../../../../shared/numbers"
import type { Clip } from "../../lanes/tracks"

/** How late the clips up to each one end, for lists that were asked before: those stay as they are. */
const latestEnds = new WeakMap<readonly Clip[], Float64Array>()

/** The clips that play between two times. They come in the order that they start. */
export function clipsBetween(clips: readonly Clip[], from: number, to: number): Clip[] {
  const ends = endsOf(clips)
  const shown: Clip[] = []
  for (let i = firstAbove(ends, from); i < clips.length && clips[i]!.start < to; i++) {
    if (clips[i]!.end > from) shown.push(clips[i]!)
  }
  return shown
}

function endsOf(clips: readonly Clip[]): Float64Array {
  const known = latestEnds.get(clips)
  if (known) return known
  const ends = new Float64Array(clips.length)
  let latest = -Infinity
  for (const [i, { end }] of clips.entries()) {
    latest = Math.max(latest, end)
    ends[i] = latest
  }
  latestEnds.set(clips, ends)
  return ends
}

import { type Edge, NEAR, near, type Timed } from "./timed"

/** What lies beside a clip on its lanes. What overlaps it is on neither side. */
export interface Neighbours {
  prevEnd: number
  nextStart: number
  /** The clips that touch its head, and those that touch its tail. */
  prev: Timed[]
  next: Timed[]
}

export function neighbours(clips: readonly Timed[], clip: Timed): Neighbours {
  const found: Neighbours = { prevEnd: 0, nextStart: Infinity, prev: [], next: [] }
  for (const other of clips) {
    if (other === clip || !sharesLane(other, clip)) continue
    if (other.end <= clip.start + NEAR) {
      found.prevEnd = Math.max(found.prevEnd, other.end)
      if (near(other.end, clip.start)) found.prev.push(other)
    } else if (other.start >= clip.end - NEAR) {
      found.nextStart = Math.min(found.nextStart, other.start)
      if (near(other.start, clip.end)) found.next.push(other)
    }
  }
  return found
}

export function sharesLane(a: Timed, b: Timed): boolean {
  for (const lane of a.lanes) if (b.lanes.includes(lane)) return true
  return false
}

/** The clip on the other side of the cut at that edge. Captions that follow another clip are cut with that one. */
export function acrossCut(clips: readonly Timed[], clip: Timed, edge: Edge): Timed | undefined {
  return clips.find(
    (other) => other !== clip && !other.follows && touches(clip, other, edge) && sharesLane(clip, other),
  )
}

/** The same among clips of one lane, which is all they need to tell. */
export function acrossLane<T extends { start: number; end: number }>(
  lane: readonly T[],
  clip: T,
  edge: Edge,
): T | undefined {
  return lane.find((other) => other !== clip && touches(clip, other, edge))
}

function touches(clip: { start: number; end: number }, other: { start: number; end: number }, edge: Edge): boolean {
  return edge === "out" ? near(other.start, clip.end) : near(other.end, clip.start)
}

// What of a lane lies under the pointer.

import type { Edge } from "../../cuts/clips/timed"
import type { Clip, Lane } from "../../lanes/tracks"
import { clipsBetween } from "../clips/shown-clips"

/** How near to its end a press takes hold of that end, in pixels. It is never more than a third of the clip. */
const EDGE_ZONE = 6

export interface Hit {
  clip: Clip
  /** The end that a press takes hold of. */
  edge?: Edge
}

/** The clip on top at a time. Where clips overlap, the tail below can be taken hold of, too. */
export function hitAt({ clips }: Lane, time: number, zoom: number): Hit | undefined {
  const under = clipsBetween(clips, time - 1e-9, time + 1e-9)
  const top = under.at(-1)
  if (!top) return undefined
  const edge = edgeNear(top, time, zoom)
  if (edge) return { clip: top, edge }
  const covered = under.find((clip) => clip !== top && edgeNear(clip, time, zoom) === "out")
  return covered ? { clip: covered, edge: "out" } : { clip: top }
}

export function edgeNear({ start, end }: Pick<Clip, "start" | "end">, time: number, zoom: number): Edge | undefined {
  const zone = Math.min(EDGE_ZONE / zoom, (end - start) / 3)
  if (time - start < zone) return "in"
  return end - time < zone ? "out" : undefined
}

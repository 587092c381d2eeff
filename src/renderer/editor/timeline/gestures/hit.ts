// What of a lane lies under the pointer.

import type { Edge } from "../../cuts/clips/timed"
import { edgeNear } from "../../cuts/trim/edit-points"
import type { Clip, Lane } from "../../lanes/tracks"
import { clipsBetween } from "../clips/shown-clips"

/** How near to its end a press takes hold of that end, in pixels. */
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
  const edge = edgeNear(top, time, zoom, EDGE_ZONE)
  if (edge) return { clip: top, edge }
  const covered = under.find((clip) => clip !== top && edgeNear(clip, time, zoom, EDGE_ZONE) === "out")
  return covered ? { clip: covered, edge: "out" } : { clip: top }
}

// Source patches: the lane that takes the picture of what the Source monitor puts into the scene, and the one that takes
// its sound.

import { laneId, type TracksView } from "../tracks"

export type PatchSide = "video" | "audio"

/** How many lanes the scene shows of each side. */
export type LaneCounts = Record<PatchSide, number>

export const laneNumber = (lane: string) => Number(lane.slice(1))

/** The lane that a side is patched to; null for none. The patch of a lane that has since gone is on the one at the top. */
export function patchOf({ patch }: TracksView, side: PatchSide, count = Infinity): string | null {
  const lane = patch?.[side]
  if (lane === null) return null
  return laneId(side, Math.min(laneNumber(lane ?? laneId(side, 1)), count))
}

/** What to keep once a lane's patch is pressed: it comes to that lane, or goes when it is kept there. */
export function patchPressed(view: TracksView, side: PatchSide, lane: string): TracksView["patch"] {
  return { ...view.patch, [side]: patchOf(view, side) === lane ? null : lane }
}

import { COLUMNS } from "./columns"

// The sizes that files are drawn with, in pixels, from the one that the slider sets.

export const ICON_MIN = 48
export const ICON_MAX = 400

/** The width of a name with what stands around it, and the space between columns. */
const NAME = 210
const GAP = 6

export function listRowH(iconSize: number): number {
  return Math.max(22, Math.round(iconSize * 0.4))
}

/** However large the pictures are and however narrow the panel is, names stay readable. */
export function listRowWidth(iconSize: number): number {
  const columns = COLUMNS.reduce((sum, { width }) => sum + width + GAP, 0)
  return Math.round(((listRowH(iconSize) - 4) * 16) / 9) + NAME + columns
}

/** The height that a thumbnail is fetched in: few are, so that a drag of the slider doesn't fetch one at each size. */
export function thumbTier(devicePixels: number): number {
  return [64, 135, 270].find((tier) => tier >= devicePixels) ?? 540
}

/** The second of a video that stands for it; many begin black. */
export function posterTime(duration: number | undefined): number {
  return duration ? duration * 0.3 : 1
}

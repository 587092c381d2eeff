// How the pictures of a clip stand side by side.

import { MAX_THUMB_TILES, MIN_THUMB_W } from "../view/sizes"

/** Each picture keeps the shape of its film. */
export function tileWidth(height: number, aspect: number): number {
  return Math.max(MIN_THUMB_W, height * (aspect > 0 && aspect < Infinity ? aspect : 16 / 9))
}

export interface Tile {
  /** From the head of the clip, in pixels. */
  x: number
  /** The share of the clip that lies before it. */
  at: number
}

/** The tiles that meet the part in view. They count from the clip's head, so that scrolling changes none of them. */
export function filmstripTiles(width: number, tileW: number, [from, to]: readonly [number, number]): Tile[] {
  if (width <= 0 || tileW < 1) return []
  const first = Math.floor(Math.max(from, 0) / tileW)
  const end = Math.min(first + MAX_THUMB_TILES, Math.max(1, Math.ceil(Math.min(to, width) / tileW)))
  const tiles: Tile[] = []
  for (let k = first; k < end; k++) {
    const x = k * tileW
    if (x < to && x + tileW > from) tiles.push({ x, at: x / width })
  }
  return tiles
}

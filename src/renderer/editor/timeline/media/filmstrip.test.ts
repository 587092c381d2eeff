/*
 * Checks tile positions and widths with worked numbers, among them an empty clip and the cap on
 * tiles.
 */
import { expect, test } from "vitest"
import { filmstripTiles, tileWidth } from "./filmstrip"

test("pictures count from the head of the clip, so that scrolling moves none", () => {
  expect(filmstripTiles(300, 100, [150, 300])).toEqual([{ x: 100, at: 1 / 3 }, { x: 200, at: 2 / 3 }]) // biome-ignore format: short
  expect(filmstripTiles(20, 100, [0, 20])).toEqual([{ x: 0, at: 0 }])
  expect(filmstripTiles(0, 100, [0, 20])).toEqual([])
  expect(filmstripTiles(1e6, 1, [0, 1e6])).toHaveLength(256)
  // An aspect of NaN falls back to 16/9: 54 × 16/9 = 96.
  expect([tileWidth(10, 16 / 9), tileWidth(60, 2), tileWidth(54, Number.NaN)]).toEqual([34, 120, 96])
})

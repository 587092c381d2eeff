import { expect, test } from "vitest"
import { cssColor, isColor, parseColor } from "./color"

test.each<[unknown, readonly number[]]>([
  ["#fff", [255, 255, 255, 1]],
  [" #0F08 ", [0, 255, 0, 0x88 / 255]],
  ["#12345680", [0x12, 0x34, 0x56, 0x80 / 255]],
  ["#12345", [0x12, 0x34, 5, 1]],
  ["#ggg", [0, 0, 0, 1]],
  [{ toString: 1 }, [0, 0, 0, 1]],
  [undefined, [0, 0, 0, 1]],
])("%j is read as %j", (written, color) => {
  expect(parseColor(written)).toEqual(color)
})

test("colours are told from other texts, and take another alpha", () => {
  expect(["#fff", "#ffff", "#fffff", "#ffffffff", "#xyz"].map(isColor)).toEqual([true, true, false, true, false])
  expect([cssColor("#ff000080", 0.25), cssColor("#ff0000", 7)]).toEqual(["rgba(255,0,0,0.25)", "rgba(255,0,0,1)"])
})

/*
 * Checks the layout of the meters' panel and the words and numbers it shows, without a page. Texts
 * are measured by a fixed rule, so the exact widths and heights at which a part goes can be worked
 * out by hand. One test pins the usual size, one the limits, and one sweeps over many sizes in
 * search of overlaps.
 */
import { expect, test } from "vitest"
import type { Rect } from "../../../runtime/draw/box"
import { type MeterParts, meterParts } from "./meter-parts"
import { isHotPeak, loudnessText, meterStatus } from "./readout"

/**
 * Two bars, and a character half as wide as its font size, or 0.6 of it in the mono face.
 */
const layout = (width: number, height: number) =>
  meterParts(width, height, 2, (text, size, isMono) => ({
    width: text.length * size * (isMono ? 0.6 : 0.5),
    height: size * 1.25,
  }))

/** The distance between two labels of the scale, in dB. */
const scaleStep = ({ scale }: MeterParts) => (scale.length > 0 ? -scale[1]!.db : undefined)

/** What comes of each size from the first to the last, without repeats. */
const stages = <Found>(from: number, to: number, look: (size: number) => Found) =>
  Array.from({ length: from - to + 1 }, (_, i) => look(from - i)).filter((found, i, all) => found !== all[i - 1])

test("a panel of its usual size shows everything", () => {
  const { area, scale, unit, names, readout } = layout(116, 400)
  // The scale takes its least width of 26, so 116 - 26 - 8 leaves 82. In height, 400 less 64 for
  // the readout, 30 for the names and 8 at the top leaves 298.
  expect(area).toEqual({ x: 8, y: 8, width: 82, height: 298 })
  // Steps of 3 dB from 0 down to -57 make 20 labels.
  expect([scale.length, scale[0]!.db, scale.at(-1)!.db]).toEqual([20, 0, -57])
  expect([unit !== undefined, names.length, readout?.hasUnits]).toEqual([true, 2, true])
})

test("in less room it shows less", () => {
  const narrowing = stages(116, 40, (width) => {
    const { readout, scale } = layout(width, 400)
    return readout ? `readout ${readout.hasUnits}` : `scale ${scale.length > 0}`
  })
  expect(narrowing).toEqual(["readout true", "readout false", "scale true", "scale false"])
  // "TP" and its gap take 15.5 px and "-88.8 dBTP" 57, which with 20 px of margin needs 92.5.
  // Without the unit the number takes 28.5, and the limit is 64.
  expect([93, 92, 64, 63].map((width) => layout(width, 400).readout?.hasUnits)).toEqual([true, false, false, undefined])
  expect([50, 49].map((width) => layout(width, 400).scale.length > 0)).toEqual([true, false])
  expect(new Set(stages(400, 10, (height) => scaleStep(layout(116, height))))).toEqual(
    new Set([3, 6, 12, 24, undefined]),
  )
  expect([90, 89].map((height) => layout(116, height).names.length)).toEqual([2, 0])
})

test("no part covers another one, whatever the size", () => {
  // Parts that merely touch don't meet, as the comparisons are strict.
  const meet = (a: Rect, b: Rect) =>
    a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height
  const faults: string[] = []
  for (let width = 20; width <= 300; width += 7) {
    for (let height = 10; height <= 700; height += 3) {
      const { area, scale, unit, names, readout } = layout(width, height)
      // A missing part becomes an empty list, which flat() drops.
      const labels = [...scale.map(({ place }) => place), ...names, unit ?? [], readout?.place ?? []].flat()
      const isFaulty = labels.some(
        (label, i) =>
          meet(label, area) ||
          labels.some((other, k) => k > i && meet(label, other)) ||
          label.x < 0 ||
          label.x + label.width > width ||
          label.y < -2 ||
          label.y + label.height > height + 2,
      )
      // Sizes are collected first, so a failure names all that went wrong in the sweep.
      if (isFaulty) faults.push(`${width}x${height}`)
    }
  }
  expect(faults).toEqual([])
})

test("numbers show only what is heard, and otherwise it says why", () => {
  expect([null, undefined, -Infinity, -23.04].map(loudnessText)).toEqual(["-", "-", "-", "-23.0"])
  expect([-0.9, -1, null].map(isHotPeak)).toEqual([true, false, false])
  const heard = { works: true, playing: true, rate: 1, sounding: true }
  // Ordered from the weakest reason to the strongest, so each situation shows that its newest
  // fault outranks the earlier ones.
  const wrong = [{ sounding: false }, { rate: 2 }, { playing: false }, { works: false }]
  // Each fault comes on top of those before it.
  const situations = wrong.map((_, i) => Object.assign({}, heard, ...wrong.slice(0, i + 1)))
  expect([heard, ...situations].map(meterStatus)).toEqual([
    undefined,
    "No sound here",
    "No sound at this speed",
    "Not playing",
    "Meters unavailable",
  ])
})

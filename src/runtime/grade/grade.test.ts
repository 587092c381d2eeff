/*
 * Checks the colour grade from its props down to its pixels. Most cases send props through
 * `gradeValues` into `gradePixel` and compare one colour with a result worked out by hand, so that
 * path is the yardstick here. The table behind `gradePixels` is then measured against it, and the
 * shader is checked for the sizes of its bindings and the uniforms packed for them. The tests
 * share a few constant colours and small helpers, and none relies on another having run.
 */
import { expect, test } from "vitest"
import type { Props } from "../scene/node"
import { reflectShader } from "../shader/reflect"
import { packUniforms } from "../shader/uniforms"
import { lookOf, maskViewOf } from "./choices"
import { gradePixels } from "./colour-table"
import { curvePoints } from "./curves"
import { GRADE_NUMBERS, gradeNumber } from "./numbers"
import { GRADE_WGSL } from "./pass"
import { gradePixel } from "./pixel"
import { gradeProblems } from "./problems"
import { hslToRgb, luma, type Rgb, rgbToHsl, toLinear, toSrgb } from "./rgb"
import { isSectionOn } from "./sections"
import { curveLut, sideLut } from "./tables"
import { gradeUniforms } from "./uniforms"
import { gradeValues, wheelOffset, whiteBalance } from "./values"

/**
 * In HSL the three colours below have lightness 0.5, saturation 0.6 and hues of 0, 1/3 and 2/3. So
 * each loses its saturation to exactly this grey, and a hue shift of 120 degrees turns red into
 * green. Changing one of them breaks those expectations.
 */
const GREY: Rgb = [0.5, 0.5, 0.5]
const RED: Rgb = [0.8, 0.2, 0.2]
const GREEN: Rgb = [0.2, 0.8, 0.2]
const BLUE: Rgb = [0.2, 0.2, 0.8]
const all = (value: number): Rgb => [value, value, value]

/**
 * Without a place the pixel sits in the middle of a 16:9 box, where a vignette has no effect.
 */
const grade = (props: Props, color: Rgb, ...place: number[]) => gradePixel(gradeValues(props), color, ...place)
/**
 * Builds matchers, not numbers, so it belongs on the expected side of `toEqual`. Five digits allow
 * a difference below 0.000005, which absorbs the rounding of the way to linear light and back.
 */
const near = (color: Rgb, digits = 5) => color.map((value) => expect.closeTo(value, digits))

test("props are read as something that can be used", () => {
  expect(GRADE_NUMBERS).toHaveLength(37)
  expect(gradeNumber({ exposure: 50 }, "exposure")).toBe(5)
  expect(gradeNumber({ exposure: "two" }, "exposure")).toBe(0)
  expect(gradeNumber({}, "hslHueRange")).toBe(30)
  expect(gradeNumber({ hslHueRange: 0 }, "hslHueRange")).toBe(1)
  // A section such as `hsl` has to be switched on, while `basic` stays on until it gets a real
  // `false`; the string "no" does not count as one.
  expect([{}, { hsl: true }].map((props) => isSectionOn(props, "hsl"))).toEqual([false, true])
  expect([{}, { basic: "no" }, { basic: false }].map((props) => isSectionOn(props, "basic"))).toEqual([
    true,
    true,
    false,
  ])
  // `[0.5, 2]` and `[0, -1]` are points and get clamped, `[1]` and "x" are dropped, and the rest
  // is sorted by x.
  expect(curvePoints({ redCurve: [[0.5, 2], [0, -1], [1], "x", [0.2, 0.3]] }, "redCurve")).toEqual([
    [0, 0],
    [0.2, 0.3],
    [0.5, 1],
  ])
  // An unknown look falls back to 0, which leaves the colour as it is. "night" is 8, the last
  // recipe.
  expect([lookOf({ look: "sepia" }), lookOf({ look: "night" }), maskViewOf({ hslShowMask: "whiteBlack" })]).toEqual([
    0, 8, 3,
  ])
})

test("whatever is read otherwise than it is written gets a sentence", () => {
  const written = {
    exposure: 1,
    basic: false,
    look: "night",
    lumaCurve: [
      [0, 0],
      [1, 1],
    ],
    __source: "index.tsx:a",
    opacity: 2,
  }
  // Neither `__source` nor `opacity` belongs to the grade, yet both have to pass without a
  // sentence, even with an opacity of 2.
  expect(gradeProblems(written)).toEqual([])
  // The sentences are compared in order, and that is the order in which the props are written.
  // `[[0, 2]]` is reported although `curvePoints` would still clamp it to `[0, 1]`.
  expect(
    gradeProblems({
      exposure: 9,
      tint: "warm",
      basic: "no",
      look: "sepia",
      lumaCurve: [[0, 2]],
      sparkle: 1,
      hslShowMask: "all",
    }),
  ).toEqual([
    "exposure is 9, outside -5 to 5; the grade uses 5",
    "tint must be a number from -100 to 100; the grade uses 0",
    "basic switches its section on or off, so write basic={true} or basic={false}",
    'look "sepia" is not one of none, tealOrange, warmFilm, coolBlue, bleachBypass, fadedMatte, monochrome, goldenHour, night',
    "lumaCurve must be a list of [x, y] points from 0 to 1, such as [[0, 0], [0.5, 0.6], [1, 1]]",
    '<colorGrade> has no prop "sparkle"; the language reference lists the ones it reads',
    'hslShowMask "all" is not one of off, colorGray, colorBlack, whiteBlack',
  ])
})

// Each case after the first sets something that would show plainly if its section were on. `hsl`
// needs no `false`, as it is off by default.
test.each([
  ["nothing set", {}],
  ["basic", { basic: false, exposure: 2, saturation: 0 }],
  [
    "curves",
    {
      curves: false,
      lumaCurve: [
        [0, 1],
        [1, 0],
      ],
    },
  ],
  ["vignette", { vignette: false, vignetteAmount: -5 }],
  ["wheels", { wheels: false, shadowsLevel: 100 }],
  ["creative", { creative: false, look: "monochrome" }],
  ["hsl", { hslSaturation: 0 }],
  ["a look without intensity", { look: "monochrome", lookIntensity: 0 }],
])("%s, where it is off, leaves every colour alone", (_name, props) => {
  // The place 0, 0 is a corner, where a vignette is strongest; in the middle that case would pass
  // even with the vignette on.
  for (const color of [all(0), all(1), GREY, [0.9, 0.2, 0.1], [0.1, 0.6, 0.85]] as Rgb[]) {
    expect(grade(props, color, 0, 0)).toEqual(near(color))
  }
})

/**
 * Keeps a curve on one line in the cases. It types its points as `number[]`, so a call that wants
 * pairs needs a cast.
 */
const lineOf = (...points: number[][]) => points

// The expected values follow from the steps in `pixel.ts`. Contrast 100 takes 0.25 to 0.25² × (3 −
// 0.5) = 0.15625, and contrast −50 takes 0.2 to 0.5 − 0.3 × 0.5 = 0.35. Whites at 100 divide by 1
// − 0.15, so 0.85 becomes 1.
test.each<[string, Props, Rgb, Rgb]>([
  ["exposure is in stops of light", { exposure: 1 }, GREY, all(toSrgb(2 * toLinear(0.5)))],
  ["exposure is held to its range", { exposure: 50 }, all(0.1), all(toSrgb(32 * toLinear(0.1)))],
  ["no saturation leaves the luma", { saturation: 0 }, [0.8, 0.4, 0.2], all(luma([0.8, 0.4, 0.2]))],
  ["more contrast", { contrast: 100 }, all(0.25), all(0.15625)],
  ["less contrast", { contrast: -50 }, all(0.2), all(0.35)],
  ["whites", { whites: 100 }, all(0.85), all(1)],
  ["blacks", { blacks: -100 }, all(0.15), all(0)],
  ["a curve per channel", { redCurve: lineOf([0, 0], [1, 0.5]) }, all(1), [0.5, 1, 1]],
  ["a channel raised from black", { blueCurve: lineOf([0, 1], [1, 1]) }, all(0), [0, 0, 1]],
  ["a level of the shadows", { shadowsLevel: 100 }, all(0), all(0.3)],
  ["a level of the highlights", { highlightsLevel: -100 }, all(1), all(0.5)],
  ["a key without saturation", { hsl: true, hslHueRange: 40, hslSaturation: 0 }, RED, GREY],
  ["colours beside the key", { hsl: true, hslHueRange: 40, hslSaturation: 0 }, BLUE, BLUE],
  ["the key, inside", { hsl: true, hslHueRange: 40, hslShowMask: "whiteBlack" }, RED, all(1)],
  ["the key, outside", { hsl: true, hslHueRange: 40, hslShowMask: "whiteBlack" }, GREEN, all(0)],
  ["a key turned by a third", { hsl: true, hslHueRange: 40, hslHueShift: 120 }, RED, GREEN],
])("%s", (_name, props, from, to) => {
  expect(grade(props, from)).toEqual(near(to))
})

test("curves bend smoothly through their points and never past them", () => {
  // Only two digits, because the grade reads the curve from a table instead of working it out at
  // 0.5.
  expect(grade({ lumaCurve: lineOf([0, 0], [0.5, 0.7], [1, 1]) }, GREY)[0]).toBeCloseTo(0.7, 2)
  const rising = curveLut(lineOf([0, 0], [0.25, 0.15], [0.75, 0.85], [1, 1]) as [number, number][], 256)
  // `toSorted` returns a copy, so this holds only if no entry is lower than the one before it,
  // that is, if the bend never overshoots.
  expect(rising).toEqual(rising.toSorted((a, b) => a - b))
  const around = sideLut(
    [
      [0.02, 0.9],
      [0.5, 0.5],
      [0.98, 0.1],
    ],
    256,
    true,
  )
  // On the circle 0.98 and 0.02 are neighbours, and hue 0 lies halfway between their values 0.9
  // and 0.1, hence 0.5. Both ends must agree, or reds would show a seam.
  expect([around[0], around[255]]).toEqual([expect.closeTo(0.5, 3), expect.closeTo(around[0]!, 6)])
  // A side curve counts double: 0 at red's hue removes the saturation, and 0.5 at green's hue
  // multiplies it by 1.
  const muted = { hueVsSat: lineOf([0, 0], [0.15, 0.5], [0.85, 0.5]) }
  expect(grade(muted, RED)).toEqual(near(GREY))
  expect(grade(muted, GREEN)).toEqual(near(GREEN))
})

test("lifted shadows keep their hue, and bright pixels hardly move", () => {
  const [red, green] = grade({ shadows: 100 }, [0.1, 0.05, 0.05])
  expect(red).toBeGreaterThan(0.2)
  // Red starts at twice the green, and scaling keeps that ratio. An even addition to both channels
  // would shrink it.
  expect(red / green).toBeCloseTo(2, 2)
  expect(grade({ shadows: 100 }, all(0.9))[0]).toBeCloseTo(0.9, 2)
})

test("white balance keeps greys as light as they are, wheels add no light", () => {
  expect(whiteBalance(0, 0)).toEqual([1, 1, 1])
  const [red, , blue] = whiteBalance(1, 0)
  expect(red / blue).toBeCloseTo(4)
  for (const [temperature, tint] of [
    [1, 0],
    [-0.47, 0],
    [0, -1],
    [0.3, 0.6],
  ] as const) {
    // These are gains on linear light, so a luma of 1 means that a grey gets a tint but no change
    // in brightness.
    expect(luma(whiteBalance(temperature, tint))).toBeCloseTo(1)
  }
  // The three offsets add up to zero: what the chosen hue gains, the other channels lose.
  expect(wheelOffset(120, 1)).toEqual(near([-0.5, 1, -0.5]))
  expect(wheelOffset(240, 0.5)).toEqual(near([-0.25, -0.25, 0.5]))
})

test("a vignette darkens or lightens the corners and leaves the middle", () => {
  // In the corner the edge reaches 1 and the change is −5 × 0.2 = −1, which leaves nothing of the
  // colour. With 5 the change is 1 and the result is white.
  expect(grade({ vignetteAmount: -5 }, GREY, 0, 0)).toEqual(near(all(0)))
  expect(grade({ vignetteAmount: 5 }, GREY, 1, 1)).toEqual(near(all(1)))
  expect(grade({ vignetteAmount: -5 }, GREY)).toEqual(near(GREY))
})

test("hues survive the way to HSL and back", () => {
  for (const color of [RED, GREEN, BLUE, GREY, [0.9, 0.9, 0.1], [0.1, 0.7, 0.6], [0.8, 0.1, 0.7]] as Rgb[]) {
    expect(hslToRgb(...rgbToHsl(...color))).toEqual(near(color))
  }
})

test.each<[string, Props]>([
  ["nothing", {}],
  ["light", { exposure: 0.5, contrast: 40, highlights: -60, shadows: 60, saturation: 130, look: "warmFilm" }],
  ["hues", { hueVsHue: lineOf([0, 0.1], [0.33, 0.5], [0.66, 0.9]), hsl: true, hslHueShift: 90 }],
])("the table of a grade gives the colours of its pixels: %s", (_name, props) => {
  // Far apart and close together, black and white among them, each opaque and not.
  const values = [0, 1, 2, 6, 13, 40, 90, 128, 131, 200, 254, 255]
  const colours = values.flatMap((r) => values.flatMap((g) => values.map((b) => [r, g, b] as const)))
  // Alpha runs through all byte values, so that the last check can tell whether it is carried over
  // untouched.
  const pixels = Uint8ClampedArray.from(colours.flatMap((rgb, i) => [...rgb, i % 256]))
  const graded = new Uint8ClampedArray(pixels.length)
  gradePixels(pixels, props, graded)
  const off = colours.flatMap(([r, g, b], i) => {
    const exact = grade(props, [r / 255, g / 255, b / 255])
    return exact.map((value, channel) => Math.abs(graded[4 * i + channel]! - 255 * value))
  })
  // Differences are in steps of a byte, and rounding alone can cost half a step. The mean keeps
  // the table close overall, while the limit of 8 allows for single colours where it is coarser.
  expect(off.reduce((sum, one) => sum + one) / off.length).toBeLessThan(0.4)
  expect(Math.max(...off)).toBeLessThan(8)
  expect(colours.every((_, i) => graded[4 * i + 3] === i % 256)).toBe(true)
})

test("a changed grade has a table of its own, however many there were", () => {
  const graded = (exposure: number) => {
    const result = new Uint8ClampedArray(4)
    gradePixels(Uint8ClampedArray.of(100, 100, 100, 255), { exposure }, result)
    return result[0]!
  }
  const brighter = Array.from({ length: 9 }, (_, i) => graded(i / 4))
  // The set drops repeats and the sort orders them, so equality demands nine different, rising
  // results. A table reused for another exposure would give a repeat. Even at exposure 2 the grey
  // only reaches about 189, so clipping causes none.
  expect(brighter).toEqual([...new Set(brighter)].sort((a, b) => a - b))
  // Asks for the first grade again after eight others, which must not have left their colours
  // behind.
  expect(graded(0)).toBe(100)
})

test("the grade's shader takes what is packed for it", () => {
  const bindings = reflectShader(GRADE_WGSL)
  // The struct has 15 vectors of 16 bytes, which makes 240, and each table has 256 of them, which
  // makes 4096. A field added to the struct changes the first size.
  expect(bindings.map(({ binding, size }) => [binding, size])).toEqual([
    [0, 240],
    [1, 4096],
    [2, 4096],
    [3, 4096],
  ])
  const props = {
    exposure: 1,
    temperature: 100,
    contrast: 50,
    vignetteAmount: -2,
    lumaCurve: [
      [0, 0],
      [1, 0.5],
    ],
  }
  const uniforms = gradeUniforms(props, 3)
  expect(packUniforms(bindings, uniforms)).toHaveLength(4)
  // Compares just the fields listed. The order within each vector is what the shader reads by
  // position: `balance` ends with the exposure as a factor, 2 for one stop, and `tone` starts with
  // the contrast.
  expect(uniforms).toMatchObject({
    balance: [...whiteBalance(1, 0), 2],
    tone: [0.5, 0, 0, 0],
    creative: [0, 1, 0, 3],
    vignette: [-2, 0.5, 0, 0.5],
    toneOn: [1, 0, 0, 0],
    switches: [0, 1, 0, 0],
  })
  // The last entry of the table holds the luma curve's end at 0.5 and then 1 for each channel
  // without a curve.
  expect(uniforms.toneLut!.slice(-4)).toEqual([0.5, 1, 1, 1])
  expect(gradeUniforms({}, 0.2).creative).toEqual([0, 1, 0, 0.35])
})

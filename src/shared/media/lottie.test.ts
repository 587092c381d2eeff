/*
 * Feeds small animations to `readLottie` as JSON text and compares the facts, warnings and
 * refusals that come back, then checks how `lottieFrame` clamps a time. Most cases spread a few
 * changes over one valid base, so a failure points at the field that was changed.
 */
import { expect, test } from "vitest"
import { lottieFrame, readLottie } from "./lottie"

const BASE = { v: "5.7.0", fr: 30, ip: 0, op: 30, w: 100, h: 50, layers: [] as unknown[] }
const read = (changes: object) => readLottie(JSON.stringify({ ...BASE, ...changes }))

// Strings go in as the raw file, objects as changes to the base. A text `op` makes the frame count
// NaN, so it gets the same sentence as an empty range, though 30 and 0 look fine there.
test.each([
  ["{", "The file is not valid JSON ("],
  ["PK\u0003\u0004", "This is a .lottie archive. Unzip it and point src at the animation .json inside."],
  ['{"segments":[]}', "This JSON is not a Lottie animation: it needs numeric fr, w and h"],
  [{ fr: 0 }, "The animation's frame rate fr is 0; it must be above 0."],
  [{ w: 0 }, "The animation's size is 0×50; w and h must be above 0."],
  [{ ip: 30 }, "The animation's op must be greater than its ip (they are 30 and 30), or it has no frames to play."],
  [{ op: "30" }, "The animation's op must be greater than its ip (they are 30 and 0)"],
])("%j is refused", (file, sentence) => {
  expect(() => (typeof file === "string" ? readLottie(file) : read(file))).toThrow(sentence)
})

test("a few lines that stand for more than can be drawn are refused", () => {
  const within = (id: string, times: number) => Array.from({ length: times }, () => ({ ty: 0, refId: id }))
  // Each level shows the next one twice, so layers double: 12 levels end in 4,096 of them, 30 in
  // over a billion.
  const nested = (levels: number) =>
    read({
      layers: within("0", 1),
      assets: Array.from({ length: levels }, (_, i) => ({ id: `${i}`, layers: within(`${i + 1}`, 2) })),
    })
  expect(nested(12).duration).toBe(1)
  expect(() => nested(30)).toThrow("The animation shows more layers than can be drawn")
  // A composition that holds itself is accepted, unlike one that merely multiplies.
  expect(read({ layers: within("loop", 2), assets: [{ id: "loop", layers: within("loop", 2) }] }).duration).toBe(1)

  // Repeaters multiply when nested: one makes 900 copies, three make 900 × 900 × 900 = 729
  // million.
  const repeated = (groups: number): object =>
    groups === 0 ? { ty: "rc" } : { ty: "gr", it: [repeated(groups - 1), { ty: "rp", c: { k: 900 } }] }
  expect(read({ layers: [{ ty: 4, shapes: [repeated(1)] }] }).duration).toBe(1)
  expect(() => read({ layers: [{ ty: 4, shapes: [repeated(3)] }] })).toThrow("more layers than can be drawn")
})

test("facts and what will not show", () => {
  // A string `x` counts as an expression. The layer sits in a composition that no layer refers to,
  // and is still counted.
  const moving = { ty: 4, ks: { o: { x: "time * 2", k: 100 } } }
  const facts = readLottie(
    `\uFEFF${JSON.stringify({ ...BASE, ip: 6, layers: [{ ty: 6 }], assets: [{ id: "inner", layers: [moving] }] })}`,
  )
  // From 6 to 30 are 24 frames, and 24 / 30 gives 0.8 seconds; the byte order mark is dropped
  // before parsing.
  expect(facts).toMatchObject({ width: 100, height: 50, fps: 30, frames: 24, duration: 0.8, images: [], fonts: [] })
  expect(facts.warnings).toEqual([
    expect.stringMatching(/^1 expression will not run.*keyframes\.$/),
    "The animation's audio layers stay silent. Add the sound as an <audio> element.",
  ])
})

test("images are found beside the file and nowhere else", () => {
  const { images, warnings } = read({
    assets: [
      { u: "images/", p: "a.png" },
      { p: "data:image/png;base64,AAAA" },
      { u: "../", p: "up.png" },
      { u: "/etc/", p: "abs.png" },
      { p: "C:\\win.png" },
      { u: "https://example.com/", p: "web.png" },
      { p: "inner", layers: [] },
      { u: "more\\", p: "a.png" },
    ],
  })
  // Embedded data and compositions are left out, while paths that lead elsewhere stay listed with
  // null. A drive letter is caught as if it were a URL scheme.
  expect(images.map(({ name, path }) => [name, path])).toEqual([
    ["a.png", "images/a.png"],
    ["up.png", null],
    ["abs.png", null],
    ["C:\\win.png", null],
    ["web.png", null],
    ["a.png", "more/a.png"],
  ])
  expect(warnings).toEqual([expect.stringContaining("Two images are named a.png.")])
})

test("only fonts that a text uses are listed", () => {
  const text = (f: string) => ({ ty: 5, t: { d: { k: [{ s: { f } }] } } })
  const { fonts } = read({
    layers: [text("Used-Bold"), text("Unlisted")],
    fonts: {
      list: [
        { fName: "Idle", fFamily: "Idle" },
        { fName: "Used-Bold", fFamily: "Used", fStyle: "Bold", fPath: "fonts/used.ttf" },
      ],
    },
  })
  // A font without an entry in the list takes its own name as family.
  expect(fonts).toEqual([
    { name: "Used-Bold", family: "Used", style: "Bold", path: "fonts/used.ttf" },
    { name: "Unlisted", family: "Unlisted", style: "", path: null },
  ])
})

test("the last frame holds", () => {
  const facts = { fps: 30, frames: 60 }
  expect([-1, 0, 1.5].map((time) => lottieFrame(time, facts))).toEqual([0, 0, 45])
  // 2 s × 30 is 60, one past the last frame, so it is held 0.001 short.
  expect(lottieFrame(2, facts)).toBeCloseTo(59.999, 5)
  expect(lottieFrame(100, facts)).toBe(lottieFrame(2, facts))
  expect(lottieFrame(0.51, { fps: 24, frames: 48 })).toBeCloseTo(12.24)
})

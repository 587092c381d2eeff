/*
 * Draws small scene trees in a browser page and compares the colours at chosen canvas points, or
 * the sizes and times that shaders were run with. All tests share one page, opened before the
 * first and closed after the last, and each `draw` request brings its own tree, points, time and
 * scale.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type DrawingPage, openDrawingPage } from "../../../renderer/gallery/test-drawing-page"
import type { Props } from "../../scene/node"
import type { Tree, testPage } from "../test-page"

let page: DrawingPage<typeof testPage>
beforeAll(async () => {
  page = await openDrawingPage("src/runtime/draw/test-page.ts")
})
afterAll(() => page?.close())

const [RED, GREEN, BLUE, NOTHING] = ["#ff0000ff", "#00ff00ff", "#0000ffff", "#00000000"]
/**
 * The expected colours below rest on this shader's output: green in the left half, nothing in the
 * right.
 */
const SHADER: Tree = ["shaderPaint", { wgsl: "half" }]
const rect = (props: Props, ...children: Tree[]): Tree => ["rect", { fill: "#ff0000", ...props }, ...children]

test("a turned box is upright for its shader, whose output then stands for all its pixels", async () => {
  const turned = rect({ x: 200, width: 300, height: 200, rotation: 30, start: 1, end: 5, cornerRadius: 100 }, SHADER)
  const points = [
    [700, 200],
    [600, 150],
    [800, 260],
    [430, 20],
  ] as const
  const { shaderRuns, colors } = await page.ask("draw", ["scene", {}, turned], points, { time: 2, scale: 2 })
  // The layer has the box's own size times the scale, 300 × 2 by 200 × 2, whatever the rotation.
  // Time counts from the start: 2 - 1 = 1, of 5 - 1 = 4.
  expect(shaderRuns).toEqual([{ width: 600, height: 400, time: 1, sourceTime: 1, duration: 4, color: RED }])
  // On the line between the halves, in either half, and beyond the rounded corner.
  expect(colors.slice(1)).toEqual([GREEN, NOTHING, NOTHING])
})

test("paints come in their order, mixed as they say", async () => {
  const mixed = rect({}, SHADER, ["solidPaint", { color: "#0000ff", opacity: 0.6 }])
  const points = [
    [25, 50],
    [75, 50],
  ] as const
  // Blue at 0.6 leaves 0.4 of the green, 102 or 66 in hex; over the empty half it stands alone
  // with alpha 99.
  expect((await page.ask("draw", ["scene", {}, mixed], points, {})).colors).toEqual(["#006699ff", "#0000ff99"])
  const half = rect({}, ["shaderPaint", { opacity: 0.6 }])
  // Opacity blends the output with what was there, so the empty half still keeps 0.4 of the red.
  expect((await page.ask("draw", ["scene", {}, half], points, {})).colors).toEqual(["#669900ff", "#ff000066"])
  const multiplied = rect({}, ["colorGrade", { blendMode: "multiply" }])
  // Green times red is black, while empty output leaves the red as it was.
  expect((await page.ask("draw", ["scene", {}, multiplied], points, {})).colors).toEqual(["#000000ff", RED])
})

test("what shaders leave casts the shadows, strokes lie over it", async () => {
  const shadow: Tree = ["shadow", { color: "#0000ff", offsetX: 200 }]
  const stroke: Tree = ["stroke", { color: "#0000ff", width: 10 }]
  const box = rect({ x: 100, y: 100 }, SHADER, shadow, stroke)
  const points = [
    [125, 150],
    [175, 150],
    [325, 150],
    [375, 150],
    [198, 150],
  ] as const
  const { colors } = await page.ask("draw", ["scene", {}, box], points, {})
  // The box spans 100 to 200, so its green half casts a shadow from 300 to 350 and the empty half
  // none. The stroke reaches 5 to either side of the edge at 200, which covers 198.
  expect(colors).toEqual([GREEN, NOTHING, BLUE, NOTHING, BLUE])
})

test("a failure is written over the box, whatever was drawn", async () => {
  const { colors } = await page.ask("draw", ["scene", {}, rect({}, ["shaderPaint", { wgsl: "lost" }])], [[80, 80]], {})
  expect(colors).toEqual(["#5c2828ff"])
})

test("layers have room for words, and no more than a GPU takes", async () => {
  const words: Tree = ["text", { width: 200, height: 40, fontSize: 40 }, "Words", SHADER]
  const wide = rect({ width: 10_000 }, SHADER)
  const { shaderRuns } = await page.ask("draw", ["scene", {}, words, wide], [], { scale: 2 })
  // The words get 40 pixels beyond their scaled 400 by 80. The wide box would need 20000 pixels:
  // its width is capped, its height kept.
  expect(shaderRuns).toMatchObject([
    { width: 440, height: 120 },
    { width: 8192, height: 200 },
  ])
})

test("the frame itself can be shaded", async () => {
  const scene: Tree = ["scene", { width: 100, height: 100, fill: "#ff0000" }, SHADER, rect({ x: 80, width: 20 })]
  const { colors } = await page.ask(
    "draw",
    scene,
    [
      [25, 50],
      [60, 50],
      [90, 50],
    ],
    {},
  )
  // The child at 80 is drawn after the scene's shader, so it stays red in the emptied half.
  expect(colors).toEqual([GREEN, NOTHING, RED])
})

/*
 * Draws small scenes on a page and compares the colours of single points, and the places reported
 * for what was drawn, with values worked out by hand. One page is opened before the tests and
 * shared by them all. A test describes its scene as nested arrays of tag, props and children,
 * sends it with `ask("draw", …)` and gets back colours, boxes and the sizes that animations were
 * asked for. Most colour checks go through `colorsAt`, which forgives differences too small to
 * see.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type DrawingPage, openDrawingPage } from "../../renderer/gallery/test-drawing-page"
import type { Props } from "../scene/node"
import type { Options, Tree, testPage } from "./test-page"

/**
 * `testPage` is imported as a type only: its code runs in the page that `beforeAll` opens, and the
 * type tells what can be asked of it.
 */
let page: DrawingPage<typeof testPage>
beforeAll(async () => {
  page = await openDrawingPage("src/runtime/draw/test-page.ts")
})
// When the opening failed, `page` is still unset, and the `?.` keeps a second error from joining
// the first.
afterAll(() => page?.close())

/**
 * Eight hex digits, the last two for alpha, in the form that the page reports. NOTHING is a pixel
 * that nothing was drawn on, as opposed to BLACK, which is opaque.
 */
const [RED, GREEN, BLUE, WHITE, BLACK, NOTHING] = [
  "#ff0000ff",
  "#00ff00ff",
  "#0000ffff",
  "#ffffffff",
  "#000000ff",
  "#00000000",
]

const scene = (...children: Tree[]): Tree => ["scene", {}, ...children]
/**
 * The slice drops the alpha, "#ff0000ff" becoming "#ff0000", so one constant serves as fill and as
 * expected colour. `props` comes later and may replace the fill. Without a size the box is 100 by
 * 100, which is why so many cases look at "50,50" for the inside and at "150,50" for a second rect
 * at x 100.
 */
const rect = (fill: string, props: Props = {}, ...children: Tree[]): Tree => [
  "rect",
  { fill: fill.slice(0, 7), ...props },
  ...children,
]

type Colors = Record<string, string>

/** Each case names the colours at points "x,y" of the canvas. */
test.each<[name: string, scene: Tree, colors: Colors, options?: Options]>([
  [
    "a scene is Full HD, and nothing moves or fades its frame",
    ["scene", { fill: "#ff0000", opacity: 0.5, x: 100, rotation: 10 }],
    { "0,0": RED, "1919,1079": RED },
  ],
  [
    "a scene's corners clip its children",
    ["scene", { width: 200, height: 200, cornerRadius: 40 }, rect(RED, { width: 500, height: 500 })],
    { "2,2": NOTHING, "100,100": RED, "300,100": NOTHING },
  ],
  [
    "what is clipped has smooth edges, also on a layer",
    scene(["group", { blur: 0.01 }, ["video", { src: "clip.mp4", width: 200, height: 200, cornerRadius: 100 }]]),
    { "29,29": "#ff0000db", "100,100": RED },
  ],
  [
    "a fade covers the whole frame, wherever its clips are",
    scene([
      "group",
      { x: 200, y: 200 },
      ["sequence", {}, rect(RED, { end: 2, transition: { type: "fadeToBlack" } }), rect(BLUE, { start: 2, end: 4 })],
    ]),
    { "5,5": BLACK, "250,250": BLACK, "1919,1079": BLACK },
    { time: 2 },
  ],
  [
    "a blur at the frame's edge finds what lies beyond it",
    scene(rect(RED, { x: -200, y: -200, width: 2400, height: 1500, blur: 40 })),
    { "0,0": RED, "1919,1079": RED },
  ],
  [
    "a blurred shot that fills the frame is no darker at its border",
    scene(rect(RED, { width: 1920, height: 1080, blur: 20 })),
    { "0,0": RED, "1919,540": RED, "960,1079": RED },
  ],
  [
    "nor is one that is turned, scaled, cropped, dimmed in a group or blurred twice",
    scene(
      rect(RED, { width: 1920, height: 1080, rotation: 2, scale: 1.07, blur: 20 }, [
        "effect",
        { type: "blur", value: 20 },
      ]),
      [
        "group",
        { blur: 20 },
        rect(RED, { width: 1920, height: 1080, scaleX: -1.02, cropLeft: 0.5 }),
        rect(RED, { x: -960, width: 1920, height: 1080, cropLeft: 0.5 }),
        rect(BLACK, { width: 1920, height: 1080, opacity: 0.5 }),
      ],
    ),
    { "960,0": "#800000ff", "0,540": "#800000ff", "1919,540": "#800000ff", "0,1079": "#800000ff" },
  ],
  [
    "a blur finds what the effects before it made of a shot's border",
    scene(
      rect(
        RED,
        { width: 1920, height: 1080 },
        ["effect", { type: "invert", value: 1 }, ["mask", { src: "left.mask" }]],
        ["effect", { type: "blur", value: 20 }],
      ),
    ),
    { "0,540": "#00ffffff", "480,0": "#00ffffff", "1919,540": RED },
  ],
  [
    "a soft mask that reaches the border doesn't fade there",
    scene(
      rect(RED, { width: 1920, height: 1080 }, [
        "effect",
        { type: "opacity", value: 1 },
        ["mask", { src: "left.mask", blur: 20 }],
      ]),
    ),
    { "0,540": RED, "480,1079": RED, "960,540": "#ff00007d" },
  ],
  [
    "a blurred glow that comes in from beyond the frame is as if there were no frame",
    scene(
      rect(RED, { x: -100, y: 440, width: 200, height: 200, cornerRadius: 100, blur: 50 }),
      rect(RED, { x: 860, y: 440, width: 200, height: 200, cornerRadius: 100, blur: 50 }),
    ),
    { "0,540": "#ff0000e5", "960,540": "#ff0000e5" },
  ],
  ["nor is a whole scene", ["scene", { fill: "#ff0000", blur: 20 }], { "0,0": RED, "960,1079": RED }],
  [
    "a blurred half of the frame is soft only where it ends within",
    scene(["group", { blur: 20 }, rect(RED, { width: 960, height: 1080 })]),
    { "0,540": RED, "480,1079": RED, "960,540": "#ff00007d" },
  ],
  [
    "a fade on a blurred layer covers the whole frame, too",
    scene([
      "group",
      { blur: 2 },
      ["sequence", {}, rect(RED, { end: 2, transition: { type: "fadeToBlack" } }), rect(BLUE, { start: 2, end: 4 })],
    ]),
    { "20,20": BLACK, "1900,1060": BLACK },
    { time: 2 },
  ],
  [
    "a frame without background keeps strokes and children",
    [
      "scene",
      { width: 200, height: 200, fill: "#ffffff" },
      ["stroke", { color: "#ff0000", width: 20 }],
      rect(BLUE, { x: 100 }),
    ],
    { "5,100": RED, "50,50": NOTHING, "150,50": BLUE },
    { background: false },
  ],
  ["a clip shows a hair before its start", scene(rect(RED, { start: 1 })), { "50,50": RED }, { time: 1 - 5e-7 }],
  [
    "a clip path waits for its window",
    scene(["group", { start: 2 }, rect(RED, { width: 200 }), ["rect", { clipPath: true, start: 1, width: 100 }]]),
    { "150,50": RED },
    { time: 2.5 },
  ],
  [
    "a clip path clips in its window, counted from its holder's start",
    scene(["group", { start: 2 }, rect(RED, { width: 200 }), ["rect", { clipPath: true, start: 1, width: 100 }]]),
    { "50,50": RED, "150,50": NOTHING },
    { time: 3.5 },
  ],
  [
    "a clip path goes on over the joins of a cut clip",
    scene([
      "video",
      {
        src: "clip.mp4",
        width: 200,
        height: 100,
        keep: [
          [0, 1],
          [2, 3],
        ],
      },
      ["rect", { clipPath: true, start: 1, width: 100, height: 100 }],
    ]),
    { "50,50": BLUE, "150,50": NOTHING },
    { time: 1.5 },
  ],
  [
    "an adjustment layer scales each part of the cut clip before it",
    scene(
      [
        "video",
        {
          src: "clip.mp4",
          x: 50,
          y: 50,
          width: 100,
          height: 100,
          keep: [
            [0, 1],
            [2, 3],
          ],
        },
      ],
      ["adjustmentLayer", { width: 200, height: 200, scale: 2 }],
    ),
    { "10,10": BLUE, "190,190": BLUE },
    { time: 1.5 },
  ],
  [
    "the later adjustment layer is the outer one, and one without a clip before it changes nothing",
    scene(
      ["adjustmentLayer", { x: 500 }],
      rect(RED, { width: 10, height: 10 }),
      ["adjustmentLayer", { x: 50, y: 50 }],
      ["sequence", {}, ["adjustmentLayer", { width: 100, height: 100, scale: 2 }]],
    ),
    { "51,51": RED, "69,69": RED, "71,71": NOTHING },
  ],
  [
    "a group turns about the middle of what it holds, of its late children too",
    scene(["group", { rotation: 180 }, rect(RED), rect(BLUE, { x: 200, start: 5 })]),
    { "250,50": RED, "50,50": NOTHING },
  ],
  ["crops that meet leave nothing", scene(rect(RED, { cropLeft: 0.25, cropRight: 0.8 })), { "50,50": NOTHING }],
  [
    "blend modes go by their exact names",
    scene(
      rect(RED, { width: 200 }),
      rect(BLUE, { blendMode: "multiply" }),
      rect(BLUE, { x: 100, blendMode: "Multiply" }),
    ),
    { "50,50": BLACK, "150,50": BLUE },
  ],
  [
    "what fades does so as one picture: a card with its contents, outlined words, a clip that dissolves in",
    scene(
      rect(WHITE, { width: 400 }),
      ["group", { opacity: 0.5 }, rect(RED), rect(BLUE, { width: 50 })],
      rect(RED, { x: 100, opacity: 0.5 }, ["solidPaint", { color: "#0000ff" }]),
      [
        "text",
        { x: 200, fontSize: 80, fill: "#0000ff", opacity: 0.5 },
        "█",
        ["stroke", { color: "#ff0000", width: 20 }],
      ],
      ["group", { x: 300, opacity: 0.5 }, ["sequence", {}, rect(RED), rect(BLUE)]],
    ),
    { "25,50": "#8080ffff", "75,50": "#ff8080ff", "150,50": "#8080ffff", "250,50": "#8080ffff", "350,50": "#8080ffff" },
  ],
  [
    "what blends with what is behind it goes on doing so as it fades",
    scene(
      rect("#00ffff", { width: 200 }),
      ["group", { opacity: 0.5 }, rect(RED), rect("#ffff00", { blendMode: "multiply" })],
      ["group", { x: 100, opacity: 0.5, blendMode: "multiply" }, rect(WHITE), rect("#ffff00", { width: 50 })],
    ),
    { "50,50": "#808080ff", "125,50": "#00ff80ff", "175,50": "#00ffffff" },
  ],
  [
    "an effect beyond its range changes nothing",
    scene(
      rect(WHITE, {}, ["effect", { type: "brightness", value: 1.5 }]),
      rect(WHITE, { x: 100 }, ["effect", { type: "brightness", value: 0.4 }]),
    ),
    { "50,50": WHITE, "150,50": "#666666ff" },
  ],
  [
    "a mask keeps an effect inside its shape, an inverted one outside, and the rest is left as it was",
    scene(
      rect(RED, {}, ["effect", { type: "invert", value: 1 }, ["mask", { src: "left.mask" }]]),
      rect(RED, { x: 100 }, ["effect", { type: "invert", value: 1 }, ["mask", { src: "left.mask", inverted: true }]]),
      rect(RED, { x: 200 }, ["effect", { type: "opacity", value: 1 }, ["mask", { src: "left.mask" }]]),
    ),
    {
      "25,50": "#00ffffff",
      "75,50": RED,
      "125,50": RED,
      "175,50": "#00ffffff",
      "225,50": RED,
      "275,50": NOTHING,
    },
  ],
  [
    "media that doesn't come shows why, unless it is still loading",
    scene(
      ["video", { src: "offline.mp4", width: 100, height: 100 }],
      ["image", { src: "broken.png", x: 100, width: 100, height: 100 }],
      ["image", { src: "late.png", x: 200, width: 100, height: 100, fill: "#0000ff" }],
      rect(BLUE, { x: 300 }, ["imagePaint", { src: "broken.png" }]),
    ),
    { "5,5": "#c8102eff", "150,50": "#5c2828ff", "250,50": BLUE, "350,50": "#5c2828ff" },
  ],
  [
    "gradient stops beyond the end come round, and those before the start stand on it",
    scene([
      "rect",
      { width: 1000 },
      [
        "linearGradientPaint",
        {},
        ["colorStop", { offset: 1.25, color: "#0000ff" }],
        ["colorStop", { offset: -0.5, color: "#ff0000" }],
      ],
    ]),
    { "0,50": RED, "260,50": BLUE },
  ],
  ["html draws no children", scene(["html", {}, rect(RED)]), { "50,50": WHITE }],
  [
    "a canvas is as good as new after a draw that broke off",
    scene(["group", { x: 100, opacity: 0.5 }, ["video", { src: "clip.mp4", width: 100, height: 100 }]], rect(BLUE)),
    { "50,50": BLUE, "150,50": "#ff000080" },
    { brokeOff: true },
  ],
])("%s", async (_name, tree, colors, options) => {
  // Expected mixes can be worked out by hand. Half blue over white gives 128, 128, 255, or
  // "#8080ffff"; were the parts of a card faded one by one, the red below its blue would show
  // through. Brightness 0.4 makes 0.4 × 255 = 102 of white, or "#666666ff". A clip path with start
  // 1 in a group with start 2 begins at 3, so it doesn't clip yet at 2.5 and does at 3.5.
  expect(await colorsAt(colors, tree, options)).toEqual(colors)
})

/** The colours at the points, each as expected when it is so near that no one could tell them apart. */
async function colorsAt(expected: Colors, tree: Tree, options: Options = {}): Promise<Colors> {
  // The colours come back in the order of the points asked for. Keys and entries of one object
  // have the same order, so the index `i` below joins each colour to its point.
  const points = Object.keys(expected).map((point) => point.split(",").map(Number) as [number, number])
  const { colors } = await page.ask("draw", tree, points, options)
  // A near colour is swapped for the expected one, so `toEqual` passes over rounding, and a
  // failing comparison lists the real colour just where it is visibly off.
  return Object.fromEntries(
    Object.entries(expected).map(([point, color], i) => [point, isNear(colors[i]!, color) ? color : colors[i]!]),
  )
}

/**
 * Compares red, green, blue and alpha one by one, their hex pairs starting at 1, 3, 5 and 7. Each
 * may be off by up to 3: 7d passes for 80, while 7c, which is 4 less, fails. A colour with too few
 * digits gives NaN, which is near to nothing, so both sides need all eight.
 */
const isNear = (a: string, b: string) =>
  [1, 3, 5, 7].every(
    (at) => Math.abs(Number.parseInt(a.slice(at, at + 2), 16) - Number.parseInt(b.slice(at, at + 2), 16)) < 4,
  )

test("a sequence shows one clip after the other, with both in a transition and titles over it", async () => {
  const sequence = scene([
    "sequence",
    {},
    rect(RED, { end: 2, transition: { duration: 1 } }),
    // A sound that starts at the cut is no clip to lead over to.
    ["audio", { src: "a.mp3", start: 2, end: 4 }],
    rect(BLUE, { start: 2, end: 4, transition: { type: "fadeToBlack" } }),
    rect(GREEN, { start: 1, end: 3, width: 10 }),
    // Starts a frame after the blue one ends, so nothing leads over to it.
    rect(RED, { start: 4 + 1 / 30, end: 6 }),
  ])
  // The transition lasts a second about the cut at 2, so 1.2 and 2.7 show one clip alone, and 2
  // shows equal parts: 255 / 2 is about 128, or 80, in red and blue. At 3.9 the green title has
  // ended at 3 and leaves both points to the blue clip, which isn't darkened by its fade to black,
  // as no clip follows it closely enough.
  for (const [time, title, clip] of [
    [1.2, GREEN, RED],
    [2, GREEN, "#800080ff"],
    [2.7, GREEN, BLUE],
    [3.9, BLUE, BLUE],
  ] as const) {
    // The title is 10 wide and lies over the clips: x 5 is inside of it, x 50 beside it.
    const colors = { "5,50": title, "50,50": clip }
    expect(await colorsAt(colors, sequence, { time })).toEqual(colors)
  }
})

// Halfway in time a slide has already covered three quarters of the frame: 1920 × 3/4 = 1440.
// Coming from the left, its edge is therefore at 1440, and from the right at 1920 − 1440 = 480.
// Two neighbouring points hold that edge to the pixel.
test.each([
  ["fadeToBlack", { "50,50": BLACK, "1919,50": BLACK }],
  ["fadeToWhite", { "50,50": WHITE, "1919,50": WHITE }],
  ["slideFromRight", { "479,50": RED, "480,50": BLUE }],
  ["slideFromLeft", { "1439,50": BLUE, "1440,50": RED }],
])("%s at its middle", async (type, colors) => {
  // Both clips are as wide as the frame, so no bare background can be taken for part of a
  // transition. No duration is given: the cut at 2 is the middle whatever the usual length.
  const clips = scene([
    "sequence",
    {},
    rect(RED, { width: 1920, end: 2, transition: { type } }),
    rect(BLUE, { width: 1920, start: 2, end: 4 }),
  ])
  expect(await colorsAt(colors, clips, { time: 2 })).toEqual(colors)
})

test("a text is as large to the hand as all its words, while they come in one by one", async () => {
  const text = (...inside: Tree[]) => scene(["text", { color: "#ffffff", fontSize: 60 }, "Word by word", ...inside])
  const [whole] = (await page.ask("draw", text(), [], {})).boxes
  const [coming] = (await page.ask("draw", text(["animation", { type: "appearWord" }]), [], {})).boxes
  // Two useless boxes would be equal as well. More than 200 rules out an empty one and the 100
  // that a node gets when its content isn't measured.
  expect(whole!.width).toBeGreaterThan(200)
  expect(coming).toEqual(whole)
})

test("what is drawn is reported with its place on the canvas", async () => {
  const fade: Tree = ["animation", { type: "fade" }]
  const { boxes } = await page.ask(
    "draw",
    scene(
      ["group", { id: "group", x: 10, blur: 4 }, rect(RED, { id: "in group", x: 5, rotation: 370 })],
      rect(RED, { id: "fading in" }, fade),
      rect(RED, { id: "hidden", hidden: true }),
      ["video", { id: "video", src: "clip.mp4", width: 960, keepAspectRatio: true }],
    ),
    [],
    { scale: 2 },
  )
  // Boxes come in the order of drawing. The group is not among them, nor is the rect that is
  // hidden or the one that is only fading in. The video has no height of its own: 960 wide at the
  // usual 1920 by 1080 makes 960 / (16 / 9) = 540.
  expect(boxes.map(({ id, width, height }) => [id, width, height])).toEqual([
    ["in group", 100, 100],
    ["video", 960, 540],
  ])
  // 370 degrees are 10 once the whole turn is dropped, which is π / 18. The 2 is the scale of the
  // drawing.
  const [cos, sin] = [2 * Math.cos(Math.PI / 18), 2 * Math.sin(Math.PI / 18)]
  // A box turns about its middle, so that point is known without the rotation: (10 + 5 + 50) × 2 =
  // 130 across and 50 × 2 = 100 down.
  const middle = [130, 100]
  // The last two numbers are where the top left corner lands: the middle less the turned and
  // scaled way from the corner to it, which is 50 along each side.
  const expected = [cos, sin, -sin, cos, middle[0]! - 50 * (cos - sin), middle[1]! - 50 * (cos + sin)]
  // The group's blur must not show in these numbers: they count in pixels of the canvas, not of a
  // layer.
  for (const [i, value] of boxes[0]!.toDevice.entries()) expect(value).toBeCloseTo(expected[i]!)
})

test("the space that a place counts in is known, whatever turns, grows and moves it", async () => {
  // A group turns about the middle of all it holds, so the extra rects shift that middle, and the
  // adjustment layer turns the group before it once more. The test relies on none of the resulting
  // numbers, only on how two reported matrices relate.
  const tree = scene(
    [
      "group",
      { x: 30, y: 20, rotation: 40, scale: 1.5 },
      [
        "sequence",
        { start: 0 },
        ["group", { x: 7, scaleY: 0.5 }, rect(RED, { id: "deep", x: 5, y: 9 }), rect(RED, { x: 300, y: -40 })],
        ["adjustmentLayer", { x: 11, rotation: 10 }],
      ],
      rect(RED, { id: "beside", x: -80, y: 600 }),
    ],
    rect(RED, { id: "plain", x: 3 }),
  )
  const { boxes } = await page.ask("draw", tree, [], { time: 1 })
  const seen = new Map(boxes.map((box) => [box.id, box]))
  // These are the x and y that the rects have in the tree, 0 where none is given. None of the
  // three is turned or scaled itself; otherwise the sum below would not hold.
  for (const [id, x, y] of [
    ["deep", 5, 9],
    ["beside", -80, 600],
    ["plain", 3, 0],
  ] as const) {
    // biome-ignore format: short
    const { toDevice, holder } = seen.get(id)!
    const [a, b, c, d, e, f] = holder as number[]
    // Moving by x and y inside the holder leaves a to d alone and carries the origin along the
    // holder's axes. For "plain", at 3 and 0, that adds 3a to e and 3b to f.
    const expected = [a!, b!, c!, d!, a! * x + c! * y + e!, b! * x + d! * y + f!]
    for (const [i, value] of toDevice.entries()) expect(value).toBeCloseTo(expected[i]!, 3)
  }
})

test("a text shows what someone types in it, all of it at once", async () => {
  const appearing: Tree = ["animation", { type: "appearChar", duration: 2 }]
  const title: Tree = ["text", { id: "title", fontSize: 80, fill: "#ffffff" }, "───", appearing]
  // Shows first that the point is empty without typing, so that the white below can only come from
  // the typed words.
  expect(await colorsAt({ "60,50": NOTHING }, scene(title))).toEqual({ "60,50": NOTHING })
  // The id says which text is being typed in. Full blocks stand in for the thin dashes, and they
  // must show at once although the animation brings characters in over 2 seconds.
  const typed = { id: "title", text: "███" }
  expect(await colorsAt({ "60,50": WHITE }, scene(title), { typed })).toEqual({ "60,50": WHITE })
})

test("an animation is asked for at the size that it shows in", async () => {
  const ring = scene(["lottie", { src: "ring.json", width: 400, height: 400 }])
  const { lotties, colors } = await page.ask(
    "draw",
    ring,
    [
      [10, 190],
      [10, 210],
    ],
    { scale: 2 },
  )
  // At scale 2 the box is 800 by 800 pixels, but the picture in it is half as high as wide, so 800
  // by 400 is asked for. It stands in the middle, from (800 − 400) / 2 = 200 down: 190 is still
  // empty and 210 is on it.
  expect(lotties).toEqual(["800x400"])
  // Compared directly, without the tolerance of `colorsAt`.
  expect(colors).toEqual([NOTHING, WHITE])
})

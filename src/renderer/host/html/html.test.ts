/*
 * Paints HTML in a real page and compares single pixels of the result. `paint` hands its arguments
 * to the function of that name in the page's script, which answers with one colour for each point,
 * or with nothing while there is no picture. Calls with the same `layer` build on each other, so
 * the order within a test matters: later calls check what is kept, replaced or played backwards.
 * The pictures and films come from a temporary folder that the page is opened with. The last test
 * changes the page for good and must stay last.
 */
import { setTimeout as sleep } from "node:timers/promises"
import type { HTTPResponse } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { frameNumber, testFolder } from "../../../main/media/test-media"
import { type AppPage, openAppPage } from "../test-host/app-page"
import { ATTACKS } from "./test-attacks"
import type * as testPage from "./test-page"
import type { Tree } from "./test-page"

/**
 * Exists only in the page; here it gives the functions passed to `evaluate` their types.
 */
declare const script: typeof testPage

const PAGE = "src/renderer/host/html/test-page.ts"

const folder = testFolder()
let app: AppPage
beforeAll(async () => {
  app = await openAppPage(PAGE, folder.path)
})
// `app` is still unset if opening the page failed, and closing must not hide that error.
afterAll(() => app?.close())

const paint = (...how: Parameters<typeof testPage.paint>) => app.page.evaluate((how) => script.paint(...how), how)

test("markup runs nothing in the page, even without the page's policy", async () => {
  // `false` opens the page without its policy, so an empty list can't be owed to that.
  const unguarded = await openAppPage(PAGE, folder.path, false)
  expect(await unguarded.page.evaluate((attacks) => script.attack(attacks), ATTACKS)).toEqual([])
  await unguarded.close()
})

test("markup asks nothing of the app's own address, and its styles stay in its box", async () => {
  const answered: string[] = []
  // Nearly every address in the markup below carries "layer", which tells its requests from those
  // that the page makes for itself.
  const hear = (answer: HTTPResponse) => /layer/.test(answer.url()) && answered.push(answer.url())
  app.page.on("response", hear)
  const own = await app.page.evaluate(() => location.origin)
  const sheet = `
    @import "index.css?layer"; @import "${own}/index.css?layer"; @font-face { font-family: a; src: url(assets/a.woff2) }
    :host { position: fixed !important; inset: 0 !important; z-index: 9 !important; pointer-events: auto !important }
    html, body, #root { background: url(index.js?layer) red !important }
    p { background: url(index.js?layer), url("${own}/index.js?layer"); font-family: a; cursor: url(index.js?layer), auto }`
  // `raw` is declared further down, which works because this runs after the whole module has been
  // read. The null marks the file as not to be found; left open, it would hold up the painting.
  await paint(
    raw(`<style>${sheet}</style><p>a</p><p style="background: url(/index.js?layer)">a</p><table background=index.js?layer></table>
      <img src="${own}/index.js?layer"><img src=index.js?layer srcset="index.js?layer 2x"><video poster=index.js?layer></video>
      <svg><image href=index.js?layer /><use href="index.js?layer#a" /><feImage href=index.js?layer /></svg>`),
    [],
    { layer: "reaching", files: { "index.js?layer": null } },
  )
  // Requests may start after the painting is done, so they get a moment to show up.
  await sleep(300)
  const looks = await app.page.evaluate(() => [
    document.elementFromPoint(5, 5)?.localName,
    getComputedStyle(document.body).backgroundImage,
  ])
  app.page.off("response", hear)
  expect(answered).toEqual([])
  // The sheet asks for a host that covers the window and a red body with a picture. At (5, 5)
  // there must still be the bare page, and its body must have no background image.
  expect(looks).toEqual(["html", "none"])
})

const raw = (innerHTML: string): Tree => ["div", { innerHTML }]
const svg = (...children: Tree[]): Tree => ["svg", { width: 60, height: 30 }, ...children]
/**
 * Colours in the form that `paint` gives them: red, green, blue and alpha, each up to 255.
 */
const [RED, BLACK, GREY, WHITE, NOTHING] = ["255,0,0,255", "0,0,0,255", "128,128,128,255", "255,255,255,255", "0,0,0,0"]

const FILL = "width: 60px; height: 30px"
/**
 * A drawing in a data address, so it needs no file and no request.
 */
const RED_PNG =
  "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><rect width='9' height='9' fill='red'/></svg>"

/** Each is red at the left and has nothing at the right. */
test.each<[string, Tree]>([
  ["a style as a record", ["div", { style: { width: 30, height: 30, backgroundColor: "#ff0000" } }]],
  [
    "a style sheet with a class list",
    [
      "div",
      { classList: { a: true, b: false } },
      ["style", {}, ".a:not(.b) { width: 30px; height: 30px; background: red }"],
      "\u00a0",
    ],
  ],
  [
    "a sheet before all else, with markup in it",
    raw(`<style>p { width: 30px; height: 30px; margin: 0; background: url("${RED_PNG}") }</style><p>`),
  ],
  [
    "a gradient that is named",
    svg(
      ["linearGradient", { id: "g" }, ["stop", { "stop-color": "red" }]],
      ["rect", { width: 30, height: 30, fill: "url(#g)" }],
    ),
  ],
  [
    "a mask",
    svg(
      ["mask", { id: "m" }, ["rect", { width: 30, height: 30, fill: "white" }]],
      ["rect", { width: 60, height: 30, fill: "red", mask: "url(#m)" }],
    ),
  ],
  [
    "a repeated part",
    svg(
      ["defs", {}, ["path", { id: "p", d: "M0 0h15v30H0z", fill: "red" }]],
      ["use", { href: "#p" }],
      ["use", { href: "#p", x: 15 }],
    ),
  ],
  [
    "HTML in a drawing",
    svg(["foreignObject", { width: 30, height: 30 }, ["div", { style: "height: 30px; background: red" }]]),
  ],
  ["a picture in the markup", ["img", { src: RED_PNG, style: "width: 30px; height: 30px" }]],
])("%s shows", async (_name, markup) => {
  // The middles of the left and the right half of 60 by 30.
  expect(await paint(markup, [[15, 15], [45, 15]])).toEqual([RED, NOTHING]) // biome-ignore format: points
})

test("a page that is drawn larger is painted larger, not enlarged", async () => {
  // Stripes of a quarter pixel: at scale 4 each fills one whole pixel, so even columns are red and
  // odd ones white. A picture painted small and then enlarged would show them blended.
  const lines = raw(`<div style="${FILL}; background: repeating-linear-gradient(90deg, red 0 0.25px, white 0 0.5px)">`)
  // 60 by 30 at scale 4 is 240 by 120, so 239 and 119 are the last column and row.
  const points = [0, 1, 2, 3, 239].map((x): [number, number] => [x, 119])
  expect(await paint(lines, points, { layer: "sharp", scale: 4 })).toEqual([RED, WHITE, RED, WHITE, WHITE])
  // The same page at its own size again.
  expect(await paint(lines, [[60, 30]], { layer: "sharp" })).toEqual([NOTHING])
})

/**
 * `both` holds the last colour after the animation's end, as `fill=freeze` does in the drawing;
 * the check at second 2 relies on it.
 */
const FADE = `<style>@keyframes fade { from { background: black } to { background: white } } p { margin: 0; ${FILL}; animation: fade 1s linear both }</style><p>`
const FADING_SVG = `<svg><rect width=60 height=30><animate attributeName=fill from=black to=white dur=1s fill=freeze /></rect></svg>`

test.each([
  ["a style's animation", FADE],
  ["a drawing's animation", FADING_SVG],
])("%s keeps to the clock", async (_name, markup) => {
  const at = async (time: number) => (await paint(raw(markup), [[15, 15]], { layer: markup, time }))?.[0]
  // Half of a linear second is mid grey. Going back from 2 to 0.5 shows that the time is set and
  // not merely run forward.
  expect([await at(0.5), await at(0), await at(2), await at(0.5)]).toEqual([GREY, BLACK, WHITE, GREY])
})

test("a video in the markup shows the frame of its time", async () => {
  const film = await folder.numbered("film.mp4", "10", 3)
  const video: Tree = ["video", { src: "film.mp4", style: "width: 64px; height: 36px" }]
  const numbers = []
  // At 10 frames a second, 0.55 lies in the middle of frame 5 and 2.05 in that of frame 20, clear
  // of rounding at the edges. The return to 0.55 needs a seek backwards.
  for (const time of [0.55, 2.05, 0.55]) {
    const colors = await paint(video, [[15, 15]], { layer: "film", time, files: { "film.mp4": film } })
    // `parseInt` stops at the first comma, which leaves the red value, from which the number is
    // read.
    numbers.push(frameNumber(Number.parseInt(colors![0]!, 10)))
  }
  expect(numbers).toEqual([5, 20, 5])
  // Neither a film of one frame, which stays where it is, nor one that can't be played holds anything up.
  const still = await folder.make(
    "still.mp4",
    "-f",
    "lavfi",
    "-i",
    "testsrc2=s=64x36:r=10:d=0.1",
    "-pix_fmt",
    "yuv420p",
  )
  // The film lasts 0.1 s, so both times lie past its end. No colour is checked: the test is that
  // `paint` returns.
  for (const time of [1, 2]) {
    await paint(["video", { src: "still.mp4" }], [], { layer: "still", time, files: { "still.mp4": still } })
  }
  const lost: Tree = ["video", {}, ["source", { src: "data:," }], ["source", { src: "lost.mp4" }]]
  for (const time of [0, 1]) await paint(lost, [], { layer: "lost", time, files: { "lost.mp4": null } })
})

const plain = (color: string) =>
  folder.make(`${color}.png`, "-f", "lavfi", "-i", `color=${color}:s=60x30,format=rgb24`, "-frames:v", "1")

test("a picture that is replaced shows once the new one is there", async () => {
  const picture: Tree = ["img", { src: "a.png", style: FILL }]
  // Without an argument the file is not given at all, which stands for an address still being
  // looked up; null stands for one that can't be found.
  const show = async (file?: string | null) =>
    (await paint(picture, [[15, 15]], { layer: "picture", files: file === undefined ? {} : { "a.png": file } }))?.[0]
  const shown = [await show(), await show(await plain("red")), await show(), await show(await plain("black"))]
  // Nothing at first, then red, red again while the next address is open, and black once it is
  // there. The null afterwards empties the picture instead of keeping the old one.
  expect(shown).toEqual([undefined, RED, RED, BLACK])
  expect(await show(null)).toBe(NOTHING)
})

test("a page that changes on every frame shows while it plays", async () => {
  // Fewer than 20 is fine, since a layer paints only the latest request and skips those that came
  // in between.
  expect(await app.page.evaluate(() => script.countPictures(20))).toBeGreaterThan(3)
})

test("a layer that goes while it is painted leaves nothing behind", async () => {
  expect(await app.page.evaluate(() => script.countLeftovers())).toBe(0)
})

/** The last test: the page never tries again. */
test("markup is drawn as a picture where live elements can't be painted", async () => {
  await app.page.evaluate(() => script.loseLivePainting())
  // Valid enough for HTML but not for XML: an unclosed `img`, an unquoted attribute, `&nbsp;`, a
  // control character and half of a surrogate pair. Drawing it as a picture must cope with each.
  const markup = raw("<style>p > a, img { width: 30px; height: 30px }</style><img src=a.png>&nbsp;<br>\u000b\ud83d")
  const files = { "a.png": await plain("red") }
  // The second layer starts when another has already been drawn this way.
  for (const layer of ["first", "second"]) {
    expect(await paint(markup, [[15, 15], [45, 15]], { layer, files })).toEqual([RED, NOTHING]) // biome-ignore format: points
  }
})

/*
 * Drives the editor with a real mouse and keyboard and checks both ends of an edit: the text of
 * the film's source file and the live values or pixels in the page. Each test gets its own editor
 * and a fresh copy of the film. File checks poll, because an edit reaches the disk some time after
 * the gesture. Each test ends by waiting for the edits to catch up, undoing every step and
 * expecting the very text it began with.
 */
import { readFile } from "node:fs/promises"
import type { MouseClickOptions, Page } from "puppeteer-core"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { startTestEditor, type TestEditor } from "./test-editor"

/**
 * The card fills the scene with one grey, so the middle pixel reads 0x60 as long as no grade
 * changes it. The undo checks compare this text exactly, spaces included.
 */
const FILM = `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fps={25}>
      <rect id="card" width={1280} height={720} fill="#606060" end={4}>
        <colorGrade id="grade" />
      </rect>
      <text id="title" x={100} y={50} fontSize={60} color="white" end={4}>Hello</text>
    </scene>
  </stage>
)
`

let editor: TestEditor
let page: Page
let file: string

beforeEach(async () => {
  editor = await startTestEditor({ size: { width: 1840, height: 1000 } })
  ;({ page, file } = await editor.openFilm(FILM))
  // Wide enough that keyframes and their handles lie apart beside the chat.
})
afterEach(() => editor?.close())

const source = () => readFile(file, "utf8")
const named = (label: string) => `[aria-label="${label}"]`
/** The middle of an element, once it is scrolled into view. Each build makes some anew. */
const placeOf = (selector: string) =>
  vi.waitFor(async () => {
    // An element that is missing or has no box throws here, and waitFor then tries again with a
    // new lookup.
    const element = (await page.$(selector))!
    await element.scrollIntoView()
    const { x, y, width, height } = (await element.boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  })
async function press(selector: string, options?: MouseClickOptions): Promise<void> {
  const { x, y } = await placeOf(selector)
  await page.mouse.click(x, y, options)
}
/** Takes hold of an element and pulls it that far, though a new build comes on show meanwhile; `end` lets go. */
async function pull(selector: string, dx: number, dy: number, end = () => page.mouse.up()): Promise<void> {
  // The place is measured once, before the remount, and the moves after it go by coordinates
  // alone. A custom end runs with the button still down and has to release it itself.
  const { x, y } = await placeOf(selector)
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.evaluate(() => __pelmorEditor.project()!.build.remount())
  await page.mouse.move(x + dx / 2, y + dy / 2)
  await page.mouse.move(x + dx, y + dy)
  await end()
}
const written = (text: RegExp) => vi.waitFor(async () => expect(await source()).toMatch(text))
const caughtUp = () => page.evaluate(() => __pelmorEditor.project()!.edits.caughtUp())
async function undoAll(): Promise<void> {
  const steps = await page.evaluate(async () => {
    const { undoState, refreshUndo } = __pelmorEditor.project()!.edits
    // The steps are counted once, after a refresh, because the list changes with every undo in the
    // loop below.
    await refreshUndo()
    return undoState().steps.length
  })
  for (let i = 0; i < steps; i++) await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
}
/**
 * The function runs inside the page and cannot see variables of the test, so the time is handed
 * over as an argument.
 */
const goTo = (time: number) => page.evaluate((time) => __pelmorEditor.project()!.playback.setTime(time), time)
/** Of the middle of the picture. */
const light = () =>
  page.evaluate(() => {
    const project = __pelmorEditor.project()!
    const monitor = project.canvas()!
    const { x, y, w, h } = monitor.bounds(project.picture.scene()!.source!)!
    const ctx = monitor.frame()!.getContext("2d") as CanvasRenderingContext2D
    // Reads the green channel of one pixel. The card is grey, so its channels are equal and one is
    // enough.
    return ctx.getImageData(x + w / 2, y + h / 2, 1, 1).data[1]
  })
const select = (source: string) => page.evaluate((source) => __pelmorEditor.project()!.selection.select(source), source)
const live = (source: string, prop: string) =>
  page.evaluate(
    (source, prop) => {
      const project = __pelmorEditor.project()!
      return project.edits.liveProps(project.picture.node(source)!)[prop]
    },
    source,
    prop,
  )

test("a title is moved in by keyframes, its curve is pulled, and all of it is undone", async () => {
  await select("index.tsx:title")
  await page.keyboard.down("Shift")
  await page.keyboard.press("5")
  await page.keyboard.up("Shift")
  const x = `button[aria-label^="Position X,"]`
  await press(named("Toggle animation of Position X"))
  await written(/<keyframe time=\{0\} value=\{100\}/)
  await goTo(2)
  // One pixel is one unit here: 100 + 40 gives 140, and the second pull of 20 makes it 160.
  await pull(x, 40, 0)
  // At once, before the build that shows the first keyframe here.
  await pull(x, 20, 0)
  await written(/time=\{2\} value=\{160\}/)
  // The second pull has to change the keyframe that the first one made, not add another at the
  // same time.
  expect((await source()).match(/time=\{2\}/g)).toHaveLength(1)
  await caughtUp()

  await press(named("Show graphs of Position X"))
  await press(named("Keyframe at 0s"))
  expect(await page.evaluate(() => __pelmorEditor.project()!.playhead.time())).toBe(0)
  await press(named("Keyframe at 0s"), { button: "right" })
  await press(`xpath///*[@role="menuitemcheckbox" or @role="menuitemradio"][contains(., "Bezier")]`)
  await written(/time=\{0\} value=\{100\} id="\w+" easing="cubicBezier\(0.333,0,0.667,1\)"/)

  // The first of its handles. They come with the build.
  const points = `${named("Value of Position X")} g`
  // Waits for the full set, since the pull takes whichever group comes first.
  await vi.waitFor(async () => expect(await page.$$(points)).toHaveLength(4))
  await pull(points, 10, 0)
  // Only the first number of the curve may grow from 0.333; the other three stay as they were.
  await written(/easing="cubicBezier\(0\.[5-7]\d*,0,0\.667,1\)"/)
  const before = await source()
  await goTo(2)
  expect(await live("index.tsx:title", "x")).toBe(160)
  // While the last keyframe is dragged later, time 2 lies before it, so x is still on its way from
  // 100 to 160. Escape with the button down gives the drag up.
  await pull(named("Keyframe at 2s"), 20, 0, async () => {
    // The picture is there already.
    expect(await live("index.tsx:title", "x")).toBeLessThan(160)
    await page.keyboard.press("Escape")
    await page.mouse.up()
  })
  // The live value is back and nothing of the abandoned drag was written.
  expect([await live("index.tsx:title", "x"), await source()]).toEqual([160, before])
  await pull(named("Keyframe at 2s"), 20, 0)
  // The keyframe lands between 2.8 and 3.1 seconds and keeps its value. It stays selected, so
  // Delete removes it and leaves one.
  await written(/time=\{(2\.[89]\d*|3(\.0\d*)?)\} value=\{160\}/)
  await page.keyboard.press("Delete")
  await vi.waitFor(async () => expect((await source()).match(/<keyframe /g)).toHaveLength(1))
  await caughtUp()

  await undoAll()
  expect(await source()).toBe(FILM)
})

test("a grade is seen while it is made, and keyframes are set where it has some", async () => {
  await select("index.tsx:card")
  await press(`xpath///*[@role="tab"][.="Color"]`)
  const exposure = `button[aria-label^="Exposure,"]`
  await vi.waitFor(async () => expect(await light()).toBe(0x60))
  // The picture has to brighten during the drag. After Escape the grey returns, and the source is
  // still the original.
  await pull(exposure, 30, 0, async () => {
    await vi.waitFor(async () => expect(await light()).toBeGreaterThan(0x70))
    await page.keyboard.press("Escape")
    await page.mouse.up()
  })
  await vi.waitFor(async () => expect(await light()).toBe(0x60))
  expect(await source()).toBe(FILM)

  await pull(exposure, 30, 0)
  // Thirty pixels make one step of exposure, so the same pull to the left further down gives -1.
  await written(/<colorGrade id="grade" exposure=\{1\} \/>/)
  // A double click on the value resets it, which removes the attribute instead of writing 0.
  await press(`xpath///*[.="Exposure"]/following-sibling::div`, { count: 2 })
  await written(/<colorGrade id="grade" \/>/)
  await press(named("Collapse Basic Correction"))
  await press(named("Expand Color Wheels"))
  await pull(named("Midtones wheel"), -10, 0)
  await written(/midtonesHue=\{180\} midtonesAmount=\{\d/)
  await press(named("Collapse Color Wheels"))
  await press(named("Expand Curves"))
  // Screen y grows downwards, so a negative pull lifts the curve. It was taken at its middle,
  // which adds a point at 0.5.
  await pull(named("Luma curve"), 0, -30)
  await written(/lumaCurve=\{\[\[0, 0\], \[0\.5, 0\.[56]\d?\], \[1, 1\]\]\}/)
  await press(named("Curves on or off"))
  await written(/curves=\{false\}/)
  await press(named("Color grade on or off"))
  // With the whole grade off, the pixel shows the card's own grey again.
  await vi.waitFor(async () => expect(await light()).toBe(0x60))

  await press(named("Expand Basic Correction"))
  await goTo(0)
  // The first keyframe takes the current value, 0 after the reset. From then on a pull at another
  // time writes a keyframe there instead of a plain attribute.
  await press(`xpath///*[.="Exposure"]/following-sibling::button`)
  await written(/<keyframe time=\{0\} value=\{0\}/)
  await goTo(2)
  await pull(exposure, -30, 0)
  await written(/<keyframe time=\{2\} value=\{-1\}/)
  await caughtUp()
  await undoAll()
  expect(await source()).toBe(FILM)
})

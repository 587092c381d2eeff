/*
 * Drives a running editor with real key presses and checks where the focus goes. The tests share
 * one editor, page and source file and run in order, so each begins with the film and the focus
 * that the one before left. Changes to the film are made by writing its source file, after which
 * the page is watched until the build shows. `leadsTo` waits for the focus to arrive, while a bare
 * `focused` demands that it is there already.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { makeMedia } from "../../../main/media/test-recipes"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

/**
 * The tests replace the title's line by its exact text, so a change to it here has to be made in
 * them too.
 */
const SOURCE = `export default () => (
  <stage id="stage">
    <scene id="main" width={640} height={360}>
      <text id="title" end={3}>Title</text>
    </scene>
  </stage>
)
`
/**
 * Arguments for two seconds of a tiny generated test picture, so that the media is made quickly.
 */
const TAKE = ["-f", "lavfi", "-i", "testsrc2=s=64x36:r=25:d=2", "-pix_fmt", "yuv420p"]

let editor: TestEditor
let page: Page
let file: string
beforeAll(async () => {
  editor = await startTestEditor()
  ;({ page, file } = await editor.openFilm(SOURCE, { "one.mp4": TAKE, "two.mp4": TAKE }))
})
afterAll(() => editor.close())

const press = (...keys: string[]) => pressKeys(page, ...keys)
const focused = () =>
  page.evaluate(() => {
    // With nothing focused the browser reports the body, which counts here as the film. A missing
    // or empty label falls back to the text.
    const { ariaLabel, textContent } = document.activeElement!
    return document.activeElement === document.body ? "the film" : ariaLabel || textContent
  })
/**
 * Tries again until it holds, since the focus may move some time after the key. A part of the name
 * is enough.
 */
const leadsTo = (name: string) => vi.waitFor(async () => expect(await focused()).toContain(name))

test("a layer's row keeps the focus through a build, also where its place changes", async () => {
  const [title, bar] = [`<text id="title" end={3}>Title</text>`, `<rect id="bar" end={3} width={9} height={9} />`]
  // Row texts join without a gap, so "RectangleTitle" means the rectangle's row directly above the
  // title's.
  const listed = (order: string) =>
    page.waitForFunction((order) => document.querySelector("[role=tree]")!.textContent.endsWith(order), {}, order)
  // What comes later in the source is listed higher: the bar written after the title stands above
  // it.
  await writeFile(file, SOURCE.replace(title, title + bar))
  await listed("RectangleTitle")
  await page.click("[role=treeitem]:nth-child(2)")
  await leadsTo("Rectangle")
  await writeFile(file, SOURCE.replace(title, bar + title))
  await listed("TitleRectangle")
  // Asked once, without waiting: the new order is already drawn, and a focus that was lost and
  // came back late should not pass.
  expect(await focused()).toContain("Rectangle")
})

test("the arrow keys go on from the row that has the focus, however far it is scrolled away, and from the next one when it goes", async () => {
  // Bar 0 to Bar 89, enough rows for a list that scrolls. The last one is on top, so ArrowDown
  // goes from Bar 80 to Bar 79.
  const bars = Array.from(
    { length: 90 },
    (_, i) => `<rect id="bar${i}" name="Bar ${i}" end={3} width={9} height={9} />\n`,
  )
  const title = `<text id="title" end={3}>Title</text>`
  await writeFile(file, SOURCE.replace(title, bars.join("")))
  await page.locator("[role=treeitem] ::-p-text(Bar 80)").click()
  await leadsTo("Bar 80")
  const scroll = async (top: number) => {
    await page.$eval("[role=tree]", (list, top) => list.scrollTo(0, top), top)
    await page.waitForFunction((top) => top === document.querySelector("[role=tree]")!.scrollTop, {}, top)
    // Two frames give the list time to draw the rows for its new position before the next key.
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))))
  }
  await scroll(1400)
  await press("ArrowDown")
  await leadsTo("Bar 79")
  await scroll(1400)
  // Takes out Bar 79, which has the focus; `toSpliced` leaves `bars` itself as it was. The focus
  // goes to the next row down, Bar 78, and the list must not scroll for it.
  await writeFile(file, SOURCE.replace(title, bars.toSpliced(79, 1).join("")))
  await leadsTo("Bar 78")
  expect(await page.$eval("[role=tree]", ({ scrollTop }) => scrollTop)).toBe(1400)
  // Bar 79 is gone, so the row above Bar 78 is now Bar 80.
  await press("ArrowUp")
  await leadsTo("Bar 80")
  // Puts the first film back for the tests that follow.
  await writeFile(file, SOURCE)
})

test("a key that opens a part of the window leads into it, and Escape back to the film", async () => {
  await press("Shift+1")
  await leadsTo("one.mp4")
  await press("Escape")
  await leadsTo("the film")
  await press("Shift+7")
  await leadsTo("Search effects")
  await press("Escape", "Control+Alt+i", "Control+Alt+i")
  await leadsTo("Message to")
  await press("Escape")
  await leadsTo("the film")
  await press("Control+,")
  await leadsTo("Search settings")
})

test("the menu key opens the menu of what is chosen: a file in its list, a clip in the film", async () => {
  // The test before ended in the settings, so the project is brought back first.
  await editor.show(editor.projects.records[0]!.id)
  await page.waitForSelector("[aria-label=Timeline]")
  await press("Shift+1")
  await leadsTo("one.mp4")
  // ArrowRight goes from one.mp4 to two.mp4, and the first choice in its menu puts that file into
  // the film.
  await press("ArrowRight", "ContextMenu", "ArrowDown", "Enter")
  await vi.waitFor(async () => expect(await readFile(file, "utf8")).toContain("two.mp4"))
  await page.waitForSelector("[data-selected]")
  await leadsTo("two.mp4")
  await press("Escape", "ContextMenu")
  await page.waitForSelector("[role=menu] ::-p-text(Ripple Delete)")
  await press("Escape")
})

test("after a file has its new name the arrow keys go on in the list", async () => {
  await press("Shift+1", "Shift+1")
  await leadsTo("mp4")
  await press("ArrowRight", "ContextMenu")
  // Letters typed in an open menu go to the row that begins with them; here that row opens the
  // name for editing.
  await page.keyboard.type("ren")
  await press("Enter")
  await page.waitForSelector("[data-row] input:focus")
  // Just the name is typed, and the ending stays: the row must become zebra.mp4.
  await page.keyboard.type("zebra")
  await press("Enter")
  await page.waitForSelector("[data-row$='zebra.mp4'][aria-selected=true]")
  await press("ArrowRight")
  await leadsTo("zebra.mp4")
  await press("Escape")
})

test("a bar is one stop for the Tab key, and the arrow keys go through it", async () => {
  for (const bar of ["[aria-label=Tools]", '[aria-label="Pages and panels"]', '[aria-label$=" controls"]']) {
    const stops = await page.$$eval(`${bar} button:not(:disabled)`, (all) => all.map(({ tabIndex }) => tabIndex))
    // One button has tabIndex 0 and the others -1. With four buttons the sorted list is -1, -1,
    // -1, 0.
    expect(stops.toSorted()).toEqual([...stops.slice(1).map(() => -1), 0])
  }
  await page.focus("[aria-label=Tools] button")
  await press("ArrowDown", "Enter")
  expect(await page.evaluate(() => __pelmorEditor.project()!.tools.tool())).toBe("trackForward")
})

test("who opens a list by key is on its first row once there is one, and stays there whatever is learnt of it", async () => {
  // A project without media, so the list of files has no row when it is opened.
  const folder = join(editor.home, "late")
  const take = join(folder, "assets", "late.mp4")
  await mkdir(join(folder, "assets"), { recursive: true })
  await writeFile(join(folder, "package.json"), `{ "name": "late", "main": "index.tsx" }`)
  await writeFile(join(folder, "index.tsx"), SOURCE)
  const { id } = await editor.projects.open(folder)
  editor.show(id)
  await page.waitForFunction((id) => __pelmorEditor.project()?.id === id, {}, id)
  await press("Shift+1")
  await leadsTo("Files")
  await makeMedia(take, ...TAKE)
  await leadsTo("late.mp4")
  // Writes the same file again, now seven seconds long. Its row shows 0:07 once that is read, and
  // the focus must still be on it.
  await makeMedia(take, "-f", "lavfi", "-i", "testsrc2=s=64x36:r=25:d=7", "-pix_fmt", "yuv420p")
  await page.waitForSelector("[data-row] ::-p-text(0:07)")
  expect(await focused()).toContain("late.mp4")
})

/*
 * Checks the layout of the editor in a window of 1000 by 600, where panels have to share little
 * room. Both tests work on the same page, so the side bars that the second one toggles are in the
 * state that the first one left.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

const SOURCE = `export default () => (
  <stage id="stage">
    <scene id="main" width={640} height={360}>
      <video id="take" src="take.mp4" end={2} />
    </scene>
  </stage>
)
`
let editor: TestEditor
let page: Page

beforeAll(async () => {
  editor = await startTestEditor()
  const take = ["-f", "lavfi", "-i", "testsrc2=s=64x36:r=25:d=2", "-pix_fmt", "yuv420p"]
  ;({ page } = await editor.openFilm(SOURCE, { "take.mp4": take }))
  await page.setViewport({ width: 1000, height: 600 })
})
afterAll(() => editor.close())

const click = (name: string) => page.locator(`::-p-aria([name="${name}"])`).click()

test("the end of a panel that is longer than its place can be reached", async () => {
  await page.evaluate(() => __pelmorEditor.project()!.selection.select("index.tsx:take"))
  await page.$$eval("button", (tabs) => tabs.find(({ textContent }) => textContent === "Metadata")!.click())
  // Scrolls to the value and asks which element lies just inside its corner. If the panel cut it
  // off, another element would be found there. Nothing runs until `wait()` is called.
  const isSeen = await page.locator("[aria-label=Metadata] [aria-label=File] dd").map((fact) => {
    fact.scrollIntoView()
    const { x, y } = fact.getBoundingClientRect()
    return fact.contains(document.elementFromPoint(x + 2, y + 2))
  })
  expect(await isSeen.wait()).toBe(true)
})

test("however wide the chat is, it lies beside the film; and a Program monitor that fills the window has no edge to drag", async () => {
  await click("Toggle Secondary Side Bar")
  await click("Toggle Primary Side Bar")
  const edge = (await (await page.waitForSelector('[aria-label="Width of the Agent dock"]'))!.boundingBox())!
  await page.mouse.move(edge.x + 3, 200)
  await page.mouse.down()
  // Pulls the edge to 200 of 1000 pixels, which asks for far more width than the chat can have
  // beside the film.
  await page.mouse.move(200, 200)
  await page.mouse.up()
  const [film, chat] = await page.evaluate(() => [
    document.querySelector("[aria-label=Timeline]")!.getBoundingClientRect().right,
    document.querySelector("[data-part=agent]")!.getBoundingClientRect().left,
  ])
  expect(film).toBeLessThanOrEqual(chat!)
  await pressKeys(page, "Escape", "`")
  await page.waitForSelector("[data-program-max]")
  // Separators may stay in the document, so those that are visible are counted.
  const sashes = await page.$$eval(
    "main [role=separator]",
    (all) => all.filter((each) => each.checkVisibility()).length,
  )
  expect(sashes).toBe(0)
})

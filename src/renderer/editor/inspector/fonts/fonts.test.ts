/*
 * Tries the font field in a real page, reading the sample's output as "previewed written", with
 * "-" for none. The tests share one page and build on each other: the first leaves nothing
 * written, the second writes Montserrat, and the third expects to find it still there.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"

let view: OpenView
let page: Page

beforeAll(async () => {
  view = await openView("fonts")
  page = view.page
})
afterAll(() => view?.close())

/** What the canvas would show, and what is written. */
const state = () => page.$eval("output", ({ textContent }) => textContent)
const isOpen = async () => (await page.$("[aria-label=Fonts]")) !== null
const FIELD = '[aria-label^="Font:"]'
const option = (name: string) => `[role=option] ::-p-text(${name})`
/** The list comes a moment after its menu, and again with the fonts of the system. */
const point = (name: string) => page.locator(option(name)).hover()

// Hovering and arrow keys both preview, so the first half of the output changes while the second
// stays "-".
test("fonts are tried on the way through the list, and Escape puts the old one back", async () => {
  await page.click(FIELD)
  await point("Figtree")
  expect(await state()).toBe("Figtree -")
  await page.keyboard.press("ArrowDown")
  expect(await state()).not.toBe("Figtree -")
  await page.keyboard.press("Escape")
  expect([await state(), await isOpen()]).toEqual(["- -", false])
})

test("typing on the field searches, and Enter writes the first that fits", async () => {
  // Nothing is clicked first: the keys go to what has the focus after the Escape of the test
  // before.
  await page.keyboard.type("montserr")
  await page.waitForSelector(option("Montserrat"))
  // Finding a row by typing previews nothing; it takes Enter to write it.
  expect(await state()).toBe("- -")
  await page.keyboard.press("Enter")
  expect([await state(), await isOpen()]).toEqual(["- Montserrat", false])
  expect(await page.evaluate(() => localStorage.getItem("pelmor.recentFonts"))).toBe('["Montserrat"]')
})

test("a press on the field closes its menu, and what was tried is put back", async () => {
  await page.click(FIELD)
  await point("Inter")
  await page.click(FIELD)
  expect([await state(), await isOpen()]).toEqual(["- Montserrat", false])
})

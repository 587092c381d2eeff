/*
 * Drives the frame size dialog in a real page and reads what was applied from the sample's output.
 * The tests share that page: the first applies 1080 × 1350 and closes the dialog, the second opens
 * it again.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"

let view: OpenView
let page: Page

beforeAll(async () => {
  view = await openView("frame-size")
  page = view.page
})
afterAll(() => view?.close())

const format = () => page.$eval("dialog [aria-haspopup=listbox]", ({ textContent }) => textContent)
const canApply = () => page.$eval("dialog [type=submit]", (button) => !(button as HTMLButtonElement).disabled)
const applied = () => page.$eval("output", ({ textContent }) => textContent)

/**
 * Typing replaces the old number, since it is selected and deleted first. An empty text leaves the
 * box empty, which the dialog reads as 0.
 */
async function type(side: "Width" | "Height", text: string): Promise<void> {
  await page.$eval(`[aria-label=${side}]`, (input) => (input as HTMLInputElement).select())
  await page.keyboard.press("Backspace")
  await page.keyboard.type(text)
}

test("typed sides name their format, and Enter applies them once they are a frame", async () => {
  expect(await format()).toBe("Long-form 16:9 · 1920×1080")
  await type("Width", "")
  expect([await format(), await canApply()]).toEqual(["Custom", false])
  // Enter must not get past the disabled button: the dialog stays open and nothing is applied.
  await page.keyboard.press("Enter")
  expect(await applied()).toBe("nothing")
  await type("Width", "1080")
  await type("Height", "1350")
  expect([await format(), await canApply()]).toEqual(["Portrait 4:5 · 1080×1350", true])
  expect(await page.$eval("dialog", ({ textContent }) => textContent)).toContain("(landscape to vertical)")
  await page.keyboard.press("Enter")
  expect([await applied(), await page.$("dialog")]).toEqual(["1080 × 1350", null])
})

test("a size that stays the same is not applied", async () => {
  // The sample passes no size, so the dialog starts at 1920×1080 again. Had it applied that, the
  // output would no longer read 1080 × 1350.
  await page.click("main button")
  await page.click("dialog [type=submit]")
  expect([await applied(), await page.$("dialog")]).toEqual(["1080 × 1350", null])
})

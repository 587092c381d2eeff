/*
 * Drives the sample view of the fields in a real page and compares the lines of its log. One view
 * serves all tests, so values carry over from one to the next and their order matters. The log is
 * never emptied either: its length is noted before each test, and only later lines are compared.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"

let view: OpenView
let page: Page
let heard = 0

beforeAll(async () => {
  view = await openView("fields")
  page = view.page
})
afterAll(() => view?.close())
beforeEach(async () => {
  heard = (await log()).length
})

const log = () => page.$$eval("[aria-label=Log] li", (lines) => lines.map(({ textContent }) => textContent))
/** What the fields said since this test began. */
const said = async () => (await log()).slice(heard)
const box = (name: string) => `input[aria-label="${name}"]`
const shown = (name: string) => page.$eval(box(name), (input) => (input as HTMLInputElement).value)

/**
 * Backspace clears the selected text, so an empty `text` leaves the box empty. Enter takes the
 * focus from the box, and the change event this brings is what makes the field report.
 */
async function type(name: string, text: string): Promise<void> {
  await page.focus(box(name))
  await page.$eval(box(name), (input) => (input as HTMLInputElement).select())
  await page.keyboard.press("Backspace")
  await page.keyboard.type(text)
  await page.keyboard.press("Enter")
}

/** Drags a field's label by steps of so many pixels. */
async function scrub(label: string, moves: number[], end: () => Promise<void> = () => page.mouse.up()): Promise<void> {
  const handle = await page.waitForSelector(`xpath///span[text()="${label}"]`)
  const { x, y } = await handle!.clickablePoint()
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Each number is an offset from the press, not from the move before.
  for (const dx of moves) await page.mouse.move(x + dx, y)
  // With Escape as the end, the button is still down and is let go afterwards. After the usual end
  // it is already up, so the rejection a second release can bring is swallowed.
  await end()
  await page.mouse.up().catch(() => {})
}

test("a drag on a number's label is one gesture", async () => {
  await scrub("X", [2])
  // Two pixels are too few to begin a drag, so not even a begin is logged.
  expect(await said()).toEqual([])
  await scrub("X", [2, 3, 7])
  // X starts at 10. The move to 3 begins the drag and gives 13; the move to 7 gives 10 + 7 = 17,
  // not 13 + 7.
  expect(await said()).toEqual(["begin", "x 13", "x 17", "commit"])
})

test("a drag that comes back, or ends with Escape, changes nothing", async () => {
  await scrub("X", [5, 0])
  expect(await said()).toEqual(["begin", "x 22", "x 17", "cancel"])
  await scrub("X", [5], () => page.keyboard.press("Escape"))
  // Skips the four lines of the first drag.
  expect((await said()).slice(4)).toEqual(["begin", "x 22", "cancel"])
  // The sample only logs a cancel and restores nothing, so X still holds 22 here.
  await type("X", "17")
})

// Rows build on each other: "abc" is refused and the box shows the 12.346 of the row before. Size
// has a maximum of 9, so 40 becomes 9.
test.each([
  ["X", " 12.3456 ", ["x 12.346"], "12.346"],
  ["X", "abc", [], "12.346"],
  ["Size", "40", ["size 9"], "9"],
  ["Size", "", ["size undefined"], ""],
  ["Length", "3", ["length 3"], "3"],
  ["Name", " Ada ", ["name  Ada "], " Ada "],
  ["Name", "", ["name undefined"], ""],
  ["Fill", "white", ["fill white"], "white"],
])("in %s, %j is taken as typed", async (name, text, expected, after) => {
  await type(name, text)
  expect(await said()).toEqual(expected)
  expect(await shown(name)).toBe(after)
})

// Size was left empty above and counts from 0 here. Its step is 0.5, so Shift adds 5: 0.5, then
// 5.5, then back to 5.
test("the arrow keys count from the value, ten steps with Shift", async () => {
  await page.focus(box("Size"))
  await page.keyboard.press("ArrowUp")
  await page.keyboard.down("Shift")
  await page.keyboard.press("ArrowUp")
  await page.keyboard.up("Shift")
  await page.keyboard.press("ArrowDown")
  expect(await said()).toEqual(["size 0.5", "size 5.5", "size 5"])
})

// The picker's value has no room for alpha: in rgb(0 128 0 / 50%) the 128 becomes 80 in hex and
// the half is dropped.
test.each([
  ["white", "#ffffff"],
  ["#ff000080", "#ff0000"],
  ["rgb(0 128 0 / 50%)", "#008000"],
  ["no colour", "#000000"],
])("the swatch of %s is %s", async (written, swatch) => {
  await type("Fill", written)
  expect(await shown("Fill: swatch")).toBe(swatch)
})

// Normal stands for sourceOver, the sample's fallback, so choosing it takes the value off.
test("the choice that counts anyway is not written", async () => {
  const choose = async (name: string) => {
    await page.click('[aria-label^="Blend"]')
    await (await page.waitForSelector(`[role=menu] ::-p-text(${name})`))!.click()
  }
  await choose("Multiply")
  await choose("Normal")
  expect(await said()).toEqual(["blend multiply", "blend undefined"])
})

test("a path is chosen from the files that fit, or typed", async () => {
  await page.click('[aria-label="Choose a library file"]')
  const rows = await page.$$eval("[role^=menuitem]", (all) => all.map(({ textContent }) => textContent))
  expect(rows).toEqual(["day/one.png", "frames", "Edit Path..."])
  // End goes to the last row, "Edit Path...", and Enter opens the path for typing. Escape then
  // drops the typed x, so nothing is logged.
  await page.keyboard.press("End")
  await page.keyboard.press("Enter")
  await page.keyboard.type("x")
  await page.keyboard.press("Escape")
  expect(await said()).toEqual([])
  await page.click('[aria-label^="Src"]')
  await page.keyboard.type("two.png")
  await page.keyboard.press("Enter")
  expect(await said()).toEqual(["src two.png"])
})

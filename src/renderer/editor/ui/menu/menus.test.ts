/*
 * Drives the "menus" sample in a browser page with real keys and pointer moves, then reads the
 * open menus, the focus and the output element. All tests share one page and run in order, so a
 * test has to close what it opens, and the output keeps its text until something else is written.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"

let view: OpenView
let page: Page

beforeAll(async () => {
  view = await openView("menus")
  page = view.page
})
// `view` is still undefined if opening it failed.
afterAll(() => view?.close())

const title = (name: string) => `[role=menubar] ::-p-text(${name})`
const row = (name: string) => `[role=menu] ::-p-text(${name})`
/**
 * One key at a time, since each acts on the focus that the one before it left.
 */
const press = async (...keys: ("Escape" | "Enter" | "ArrowDown" | "ArrowUp" | "ArrowLeft" | "ArrowRight")[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/** The menus that are open, and what has the focus. */
const state = () =>
  page.evaluate(() => ({
    open: [...document.querySelectorAll("[role=menu]")].map((menu) => menu.getAttribute("aria-label") ?? "submenu"),
    focus: document.activeElement?.textContent,
  }))
const log = () => page.$eval("output", (output) => output.textContent)

test("a menu bar is used with the keyboard alone", async () => {
  await page.focus(title("File"))
  await press("Enter")
  // The text of label and hint runs together without a space.
  expect(await state()).toEqual({ open: ["File"], focus: "NewCtrl+N" })
  // Past the first title the bar goes round: (0 - 1 + 2) % 2 is 1, which is Edit.
  await press("ArrowLeft")
  expect((await state()).open).toEqual(["Edit"])
  // The disabled row is passed over.
  await press("ArrowDown")
  expect((await state()).focus).toBe("Trim")
  await press("ArrowRight", "ArrowDown")
  expect(await state()).toEqual({ open: ["Edit", "submenu"], focus: "Roll" })
  await press("ArrowLeft")
  expect(await state()).toEqual({ open: ["Edit"], focus: "Trim" })
  await page.keyboard.type("s")
  expect((await state()).focus).toMatch(/^Snapping/)
  await page.keyboard.type("t")
  // The right arrow opens Trim's submenu with the focus on its first row, so Enter runs Ripple.
  await press("ArrowRight", "Enter")
  expect(await log()).toBe("Ripple")
  expect(await state()).toEqual({ open: [], focus: "File" })
  // From title to title, and round.
  await press("ArrowLeft")
  expect(await state()).toEqual({ open: [], focus: "Edit" })
  await press("ArrowRight", "ArrowDown")
  expect(await state()).toEqual({ open: ["File"], focus: "NewCtrl+N" })
  // The first Escape closes the menu and gives the focus back to the title; the second makes the
  // title drop it.
  await press("Escape", "Escape")
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true)
})

test("the pointer goes along the bar, and a click meant for its titles leaves the menu open", async () => {
  await page.click(title("File"))
  await page.hover(title("Edit"))
  expect((await state()).open).toEqual(["Edit"])
  // Hovering opened Edit with `byHover` set. This press only clears that mark, so it takes the
  // next one to close the menu.
  await page.click(title("Edit"))
  expect((await state()).open).toEqual(["Edit"])
  await page.click(title("Edit"))
  expect((await state()).open).toEqual([])
})

test("a row that stays open shows its change, and Escape still closes the menu", async () => {
  await page.click(title("Edit"))
  const isChecked = () => page.$eval("[role=menuitemcheckbox]", (item) => item.getAttribute("aria-checked"))
  // Holds because the first test moved the focus to Snapping but never ran it.
  expect(await isChecked()).toBe("true")
  await page.click(row("Snapping"))
  expect(await isChecked()).toBe("false")
  await press("Escape")
  expect((await state()).open).toEqual([])
})

test("Escape closes a menu in which nothing can be done now", async () => {
  await page.click("[aria-label=More]")
  await press("Escape")
  expect((await state()).open).toEqual([])
})

test("a submenu opens under a pointer that rests, and a press elsewhere closes all", async () => {
  await page.click(title("Edit"))
  await page.hover(row("Trim"))
  // Checked right after the pointer arrives, when the submenu must not show yet; the wait that
  // follows allows for its delay.
  expect((await state()).open).toEqual(["Edit"])
  await page.waitForSelector(row("Ripple"))
  // The point has to lie outside the open popups, or it wouldn't count as a press elsewhere.
  await page.mouse.click(700, 500)
  expect((await state()).open).toEqual([])
})

test("a menu closes when something else gets the focus", async () => {
  await page.click(title("Edit"))
  // The focus moves by script, without a press, so it alone must close the menu.
  await page.focus("::-p-text(Frame size)")
  expect((await state()).open).toEqual([])
})

test("Escape closes a list within a dialog before the dialog, and no key reaches the page behind", async () => {
  await page.click("::-p-text(Frame size)")
  await page.click("dialog [aria-haspopup=listbox]")
  // The list opens on the chosen value, not on its first row.
  expect((await state()).focus).toBe("Square")
  await press("Escape")
  expect(await page.$("dialog")).not.toBeNull()
  expect((await state()).open).toEqual([])
  await press("Escape")
  expect(await page.$("dialog")).toBeNull()
  expect((await state()).focus).toBe("Frame size")
  // Nothing clears the output between tests, so an Escape that got through earlier and wasn't
  // overwritten would fail here as well.
  expect(await log()).not.toBe("Escape")
})

test("a word that is typed leads to its row, and a letter by itself from row to row", async () => {
  await page.click("::-p-text(Frame size)")
  await page.click("dialog [aria-haspopup=listbox]")
  await page.keyboard.type("extra b")
  expect((await state()).focus).toBe("Extra bold")
  // Lets the typed word run out, or "ee" would be added to "extra b". Two rows begin with e, so
  // from Extra bold the first e leads round to Extra light and the second back.
  await new Promise((resolve) => setTimeout(resolve, 800))
  await page.keyboard.type("ee")
  expect((await state()).focus).toBe("Extra bold")
  await press("Escape", "Escape")
})

test("in a dialog Enter chooses in an open list, and on a closed one means the dialog", async () => {
  await page.click("::-p-text(Frame size)")
  await page.click("dialog [aria-haspopup=listbox]")
  await press("ArrowUp", "Enter")
  // The lower-case "wide" is the option's value, which `onChange` gets, not its label.
  expect([await log(), (await state()).open]).toEqual(["wide", []])
  await press("Enter")
  expect([await log(), (await state()).open]).toEqual(["Submitted", []])
})

/*
 * Works the easing editor in a browser page and checks the texts it writes. The page's `output`
 * holds one written value a line, and `written` gives those added since its last call. Both tests
 * share that page and run in order: the second begins in the Ease mode that the first leaves.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"

let view: OpenView
let page: Page
let heard = ""

beforeAll(async () => {
  view = await openView("easing")
  page = view.page
})
afterAll(() => view?.close())

/** What was written since the last look. */
async function written(): Promise<string[]> {
  const all = await page.$eval("output", ({ textContent }) => textContent!)
  const fresh = all.slice(heard.length).split("\n").filter(Boolean)
  heard = all
  return fresh
}

const pick = (name: string) => page.click(`fieldset ::-p-text(${name})`)
const marked = () => page.$$eval("[aria-pressed=true]", (all) => all.map(({ textContent }) => textContent))

async function type(name: string, text: string): Promise<void> {
  await page.focus(`[aria-label="${name}"]`)
  await page.keyboard.press("Backspace")
  await page.keyboard.type(text)
  await page.keyboard.press("Enter")
}

test("a handle bends the curve and is written once, where it is let go", async () => {
  expect(await marked()).toEqual(["Ease", "Linear"])
  const drag = async (knob: number, dx: number, dy: number, escapes = false) => {
    const { x, y } = await (await page.$$("circle"))[knob]!.clickablePoint()
    await page.mouse.move(x, y)
    await page.mouse.down()
    if (dx || dy) await page.mouse.move(x + dx, y + dy, { steps: 5 })
    if (escapes) await page.keyboard.press("Escape")
    await page.mouse.up()
  }
  await drag(0, 0, 0)
  expect(await written()).toEqual([])
  // Held within the drawing.
  await drag(0, -400, -400)
  expect(await written()).toEqual(["cubicBezier(0,1.25,1,1)"])
  // Far outside the drawing, so the handle stops at its edges: 0 across and -0.25 down. Escape
  // ends the drag but keeps the bend, which is still written once.
  await drag(1, -400, 400, true)
  expect(await written()).toEqual(["cubicBezier(0,1.25,0,-0.25)"])
})

test("each mode starts fresh and takes its own numbers", async () => {
  await pick("Ease Out")
  await pick("Linear")
  await pick("Hold")
  expect(await written()).toEqual(["easeOut", "undefined", "steps(1)"])
  // 2.6 is rounded to 3, 0 and 100 are held to 1 and 60, and an empty field counts as 1.
  for (const steps of ["2.6", "0", "100", ""]) await type("Steps", steps)
  expect(await written()).toEqual(["steps(3)", "steps(1)", "steps(60)", "steps(1)"])
  await pick("Spring")
  await pick("Gentle")
  expect(await marked()).toEqual(["Spring", "Gentle"])
  await type("Bounce", "2")
  await type("Dur", "")
  // Typing a bounce turns the preset into numbers: 2 is held to 1, and 628 is the duration that
  // `gentle` had.
  expect(await written()).toEqual(["spring(0.3,500)", "gentle", "spring(1,628)", "spring(1,500)"])
  await pick("Spring")
  expect(await written()).toEqual(["spring(0.3,500)"])
})

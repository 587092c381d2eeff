/*
 * Drives the inspector against a project in a real page: fields are typed in, dragged or clicked,
 * and the outcome is read from the fields, the built picture and the undo history. The tests share
 * one page and project, so history and selection carry over from one to the next; several undo
 * their changes or compare with the steps from before. An edit reaches the picture with a delay,
 * which is why most results are polled and not read once.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { OpenView } from "../../test-view/open-on-film"
import { openView } from "../../test-view/open-view"

// Properties of a real project, by hand and key.

let view: OpenView
let page: Page

beforeAll(async () => {
  view = await openView("inspector", { width: 360, height: 900 })
  page = view.page
  // The view can open before the fields of the selected title are there.
  await page.waitForSelector(field("X"))
})
afterAll(() => view?.close())

const field = (name: string) => `[aria-label="${name}"]`
const value = (name: string) => page.$eval(field(name), (input) => (input as HTMLInputElement).value)
const shows = (name: string, expected: string) => expect.poll(() => value(name)).toBe(expected)
const steps = () => page.evaluate(() => __pelmorEditor.project()!.edits.undoState().steps)
const undo = () => page.evaluate(() => __pelmorEditor.project()!.edits.undo())
const select = (...ids: string[]) =>
  page.evaluate((ids) => __pelmorEditor.project()!.selection.set(ids.map((id) => `index.tsx:${id}`)), ids)
const seek = (time: number) => page.evaluate((time) => __pelmorEditor.project()!.playback.setTime(time), time)
/** What the source says, as it was built last. */
const written = (id: string, prop: string) =>
  page.evaluate((id, prop) => __pelmorEditor.project()!.picture.node(`index.tsx:${id}`)!.props[prop], id, prop)

/**
 * Replaces the whole text and commits it with Enter. An empty text clears the prop.
 */
async function type(name: string, text: string): Promise<void> {
  await page.focus(field(name))
  await page.$eval(field(name), (input) => (input as HTMLInputElement).select())
  await page.keyboard.press("Backspace")
  await page.keyboard.type(text)
  await page.keyboard.press("Enter")
}

test("a drag on a label is one step of history, through which the panel stays where it was", async () => {
  const before = await steps()
  await page.$eval(field("Size"), (input) => input.scrollIntoView({ block: "center" }))
  const scrollTop = () =>
    page.$eval(field("Size"), (input) => {
      let around: Element | null = input
      // Climbs to the nearest ancestor that is scrolled, or gives 0 when none is. The check below
      // that it was above 0 keeps the comparison from passing on a panel that never scrolled.
      while (around && around.scrollTop === 0) around = around.parentElement
      return around?.scrollTop ?? 0
    })
  const scrolled = await scrollTop()
  const label = await page.waitForSelector(`xpath///span[text()="Size"]`)
  const { x, y } = await label!.clickablePoint()
  await page.mouse.move(x, y)
  await page.mouse.down()
  // One pixel counts as one: 72 + 28 = 100. The move comes in 7 parts, yet the history must gain a
  // single step on release.
  await page.mouse.move(x + 28, y, { steps: 7 })
  expect(await value("Size")).toBe("100")
  await page.mouse.up()
  await expect.poll(steps).toEqual([...before, "Change fontSize"])
  expect([await value("Size"), await scrollTop()]).toEqual(["100", scrolled])
  await undo()
  await shows("Size", "72")
  expect(scrolled).toBeGreaterThan(0)
  expect(await scrollTop()).toBe(scrolled)
})

test("a prop with keys follows the playhead, is set where it stands, and goes back to what counts anyway", async () => {
  // The button beside the label tells the state at the playhead: "key" on a keyframe, "track"
  // between or beyond them, "none" without keyframes.
  const toggle = `xpath///span[text()="Rot"]/..//button`
  await seek(0.8)
  await (await page.waitForSelector(toggle))!.click()
  await page.waitForSelector(`${toggle}[@data-state="key"]`)
  await seek(1.8)
  await page.waitForSelector(`${toggle}[@data-state="track"]`)
  await type("Rot", "90")
  await page.waitForSelector(`${toggle}[@data-state="key"]`)
  // Between 0 at 0.8 s and 90 at 1.8 s, 1.6 s is 0.8 of the way: 0.8 × 90 = 72.
  await seek(1.6)
  await shows("Rot", "72")
  await seek(1.8)
  await type("Rot", "")
  await shows("Rot", "0")
  // The toggle, the 90 and the clearing make three steps. The count is absolute, so it also needs
  // the tests before to have undone theirs.
  await expect.poll(steps).toHaveLength(3)
  for (let i = 0; i < 3; i++) await undo()
  await page.waitForSelector(`${toggle}[@data-state="none"]`)
})

test("all colours of an open picker are one step, and none when the first one comes back", async () => {
  const before = await steps()
  // Mimics a colour input: "input" comes for each colour while the picker is open, "change" once
  // at the end. The value has to be set before the event, since the handler reads it from the
  // input.
  const say = (event: "input" | "change", color?: string) =>
    page.$eval(
      field("Color: swatch"),
      (input, event, color) => {
        if (color) (input as HTMLInputElement).value = color
        input.dispatchEvent(new Event(event, { bubbles: true }))
      },
      event,
      color,
    )
  for (const color of ["#ff0000", "#00ff00"]) {
    await say("input", color)
    await shows("Color", color)
  }
  // White is what the source says, so coming back to it shows the written word and not the hex
  // value.
  await say("input", "#ffffff")
  await shows("Color", "white")
  await say("input", "#0000ff")
  await shows("Color", "#0000ff")
  expect(await steps()).toEqual(before)
  // No colour is passed, so the last one, #0000ff, is what gets written.
  await say("change")
  await expect.poll(steps).toEqual([...before, "Change color"])
  await undo()
  await shows("Color", "white")
})

test("a font is tried on the picture, and written once it is chosen", async () => {
  const before = await steps()
  await page.click('[aria-label^="Font:"]')
  await (await page.waitForSelector("[role=option] ::-p-text(Figtree)"))!.hover()
  // The preview reaches the picture's node itself, so the unchanged history is what tells it from
  // a written font.
  await expect.poll(() => written("title", "fontFamily")).toBe("Figtree")
  await page.keyboard.press("Escape")
  await expect.poll(() => written("title", "fontFamily")).toBe(undefined)
  expect(await steps()).toEqual(before)
})

test("the fields stay for the next element, and what is half typed is for the one before", async () => {
  await select("title")
  await shows("Size", "72")
  // Keeps the very DOM element on the window, so that the check after the selection changes can
  // tell a reused field from a new one with the same label.
  await page.$eval(field("Size"), (input) => Object.assign(window, { kept: input }))
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await select("place")
  await shows("Size", "40")
  expect(await page.$eval(field("Size"), (input) => input === (window as never as { kept: Element }).kept)).toBe(true)
  await page.focus(field("Size"))
  // There is no Enter here: selecting another element has to commit the 44, and to place, where it
  // was typed, not to title, which is selected by then.
  await page.keyboard.type("44")
  await select("title")
  await expect.poll(() => written("place", "fontSize")).toBe(44)
  expect([await value("Size"), await written("title", "fontSize")]).toEqual(["72", 72])
  await undo()
  await expect.poll(() => written("place", "fontSize")).toBe(40)
})

test("what several elements share is set on all of them at once", async () => {
  await select("title", "place")
  await page.waitForSelector("::-p-text(2 elements)")
  // The sizes are 72 and 40, so the field stays empty and its placeholder says that they differ.
  expect(await page.$eval(field("Size"), (input) => (input as HTMLInputElement).placeholder)).toBe("Mixed")
  await type("Size", "48")
  await expect.poll(steps).toContain("Set fontSize on 2 elements")
  await shows("Size", "48")
  expect([await written("title", "fontSize"), await written("place", "fontSize")]).toEqual([48, 48])
  // One undo restores both elements, after which the field is empty again.
  await undo()
  await shows("Size", "")
})

test("a keyframe has a panel of its own, from which its element is found again", async () => {
  // Reads the second keyframe afresh on each poll, since an edit builds the picture anew.
  const key = () =>
    page.evaluate(() => __pelmorEditor.project()!.picture.node("index.tsx:dusk-zoom")!.childrenOf("keyframe")[1]!.props)
  await select("dusk")
  await (await page.waitForSelector('[aria-label="5s → 1.15"]'))!.click()
  // The keyframe's own time is 5, but the playhead goes to 11.4, so the two clocks lie 6.4 s apart
  // here. The easing edit below must leave that 5 alone.
  expect(await page.evaluate(() => __pelmorEditor.project()!.playhead.time())).toBeCloseTo(11.4)
  await type("Value", "1.5")
  await expect.poll(key).toMatchObject({ value: 1.5 })
  await page.click("button ::-p-text(Spring)")
  await expect.poll(key).toMatchObject({ easing: "spring(0.3,500)", time: 5 })
  await page.click("button ::-p-text(Select video)")
  await page.waitForSelector('[aria-label="5s → 1.5"]')
})

test("a list is typed with commas between its items", async () => {
  await select("words")
  await (await page.waitForSelector(`xpath///summary[text()="Words"]`))!.click()
  await page.waitForSelector(field("Word colors"))
  // The commas inside rgb() belong to the colour, so this makes two items and not four.
  await type("Word colors", "#24d5ff, rgb(0, 0, 0)")
  await expect.poll(() => written("words", "colors")).toEqual(["#24d5ff", "rgb(0, 0, 0)"])
  await shows("Word colors", "#24d5ff, rgb(0, 0, 0)")
  // An emptied list takes the prop away; it doesn't leave an empty array.
  await type("Word colors", "")
  await expect.poll(() => written("words", "colors")).toBeUndefined()
})

/*
 * Plays lists of keys and clicks into a test editor and checks that the speed of the hands doesn't
 * change the film. The first tests compare a slow run with a quick one of the same inputs. The
 * second group has an editor whose answers come late, and acts again before they can have arrived.
 * Those tests begin with hands.play and then poll, as their results come some time after the last
 * key.
 */
import { join } from "node:path"
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest"
import { seeded } from "../../../main/edit/test-random"
import { pressKeys } from "./test-editor"
import { randomInputs, startTestHands, type TestHands } from "./test-hands"

let hands: TestHands
beforeAll(async () => {
  hands = await startTestHands()
})
afterAll(() => hands.close())

// `node bench/run.mjs quick-hands` tries many more, and finds the shortest that fail.
test.each([
  ["what is trimmed", ["Shift+ArrowRight", "q", "ArrowDown", "q"]],
  ["a value typed for a copy", ["click 3.2 v", "Control+d", "type 4<7 in X"]],
  ["clips that go", ["click 3.2 v", "Shift+Delete", "click 3.2 v", "Shift+Delete", "Delete"]],
  ["marks, and steps after a cut", ["Shift+ArrowRight", "i", "Shift+ArrowRight", "o", "'", "ArrowRight", "i", "q"]],
  ["random edits", randomInputs(seeded(1))],
  ["other random edits", randomInputs(seeded(2))],
])("%s: quick hands come to the same film as slow ones", async (_what, inputs) => {
  // The slow run sets the measure, so it is checked by itself first. The quick run must then equal
  // it in everything that play returns. The random inputs come from the fixed seeds 1 and 2.
  const slow = await hands.play(inputs)
  expect(slow.undone).toBe("")
  expect(await hands.play(inputs, 0)).toEqual(slow)
})

describe("where each answer of the main process takes a while,", () => {
  // Hides the outer hands within this block, so these tests have an editor of their own and the
  // delay doesn't reach the others.
  let hands: TestHands
  beforeAll(async () => {
    hands = await startTestHands({ lateMs: 200 })
  })
  afterAll(() => hands.close())

  test("what is typed for a copy that is still to come arrives whole, also by an input method", async () => {
    const { page } = hands
    await hands.play(["click 2 t"])
    const field = await page.waitForSelector('[aria-label="Properties"] textarea')
    // Measured before the copy is asked for, so that no waiting comes between the key and the
    // click.
    const { x, y, width, height } = (await field!.boundingBox())!
    const keyboard = await page.createCDPSession()
    await pressKeys(page, "Control+d")
    // Near the right edge, so that the caret lands behind "One" and the typing is added to it.
    await page.mouse.click(x + width - 4, y + height / 2)
    // An input method replaces its unfinished text as it goes: both compositions give way to the
    // two characters that insertText commits.
    await keyboard.send("Input.imeSetComposition", { text: "かn", selectionStart: 2, selectionEnd: 2 })
    await keyboard.send("Input.imeSetComposition", { text: "かな", selectionStart: 2, selectionEnd: 2 })
    await keyboard.send("Input.insertText", { text: "仮名" })
    // After "12" the caret goes back between the digits, Backspace takes the 1 and 3 comes in its
    // place, which leaves "32". Lost or reordered keys would give another text.
    await pressKeys(page, "1", "2", "ArrowLeft", "Backspace", "3", "Tab")
    const texts = () =>
      page.evaluate(() => {
        const clips = [...__pelmorEditor.project()!.picture.scene()!.walk()]
        return clips.filter(({ tag }) => tag === "text").map((text) => text.textContent())
      })
    // The first text must still read "One", as the typing belongs to the copy alone.
    await vi.waitFor(async () => expect(await texts()).toEqual(["One", "One仮名32", "Two"]))
  })

  test("a value reaches its field, also while the next one is pressed already", async () => {
    const { page } = hands
    await hands.play([])
    const middles = await page.$$eval("input[aria-label=Opacity], input[aria-label=X]", (fields) =>
      fields.map((field) => {
        const { x, y, width, height } = field.getBoundingClientRect()
        return [x + width / 2, y + height / 2] as const
      }),
    )
    await pressKeys(page, "i")
    await page.mouse.click(...middles[0]!)
    await pressKeys(page, "5", "Enter")
    // Pressing the second field at once must not drop the 5 that was entered in the first.
    await page.mouse.click(...middles[1]!)
    const props = () =>
      page.evaluate(() => {
        const { x, opacity } = __pelmorEditor.project()!.selection.nodes()[0]!.props
        return [x, opacity]
      })
    // Looks in both properties, so it doesn't matter which of the two fields comes first on the
    // page.
    await vi.waitFor(async () => expect(await props()).toContain(5))
  })

  test("what is marked while the film plays is marked where it was at each key", async () => {
    const { page } = hands
    await hands.play([])
    await page.evaluate(() => __pelmorEditor.project()!.playback.play())
    for (let i = 0; i < 3; i++) await pressKeys(page, "m")
    const times = () =>
      page.evaluate(() => {
        const markers = __pelmorEditor.project()!.picture.scene()!.childrenOf("marker")
        return markers.map(({ props }) => Number(props.time))
      })
    await vi.waitFor(async () => expect(await times()).toHaveLength(3))
    // Markers set when their answers came, half a second apart, would spread over about one second
    // from first to last. Set at the keys, the three lie closer than half a second.
    const marked = await times()
    // Each takes half a second to come.
    expect(Math.max(...marked) - Math.min(...marked)).toBeLessThan(0.5)
  })

  test("what is dropped right after an edit meets the clips that this made", async () => {
    const { page } = hands
    await hands.play(["click 3.2 ruler"])
    await page.click('nav [aria-label="Effects"]')
    await page.type('[aria-label="Search effects"]', "blur")
    // Without the focus in the search field, the later Control+b isn't pressed in a text box.
    await page.$eval('[aria-label="Search effects"]', (field) => (field as HTMLElement).blur())
    // The page learns from this event which effect is being dragged. The drop itself is sent
    // separately through the session.
    await page.$eval('[data-row][draggable="true"]', (row) =>
      row.dispatchEvent(new DragEvent("dragstart", { dataTransfer: new DataTransfer() })),
    )
    const clip = await page.waitForSelector('[aria-label="Timeline"] [data-tip^="talk.mp4  2.00-4.00s"]')
    // The place is taken from the clip while it is still whole, and both drops are aimed by it
    // after the cut.
    const { x, y, width, height } = (await clip!.boundingBox())!
    const session = await page.createCDPSession()
    async function drop(part: number, what: { items?: { mimeType: string; data: string }[]; files?: string[] }) {
      const data = { items: [], ...what, dragOperationsMask: 1 }
      const place = { x: x + width * part, y: y + height * 0.7 }
      for (const type of ["dragEnter", "dragOver", "drop"] as const) {
        await session.send("Input.dispatchDragEvent", { type, ...place, data })
      }
    }
    const clips = () =>
      page.evaluate(() => {
        const shown = __pelmorEditor.project()!.picture.scene()!.childrenOf("video")
        // Each video becomes its start followed by the tags of its children, so "3.2 effect" is a
        // clip that starts at 3.2 and has one effect.
        return shown.map(({ props, children }) => [props.start, ...children.map(({ tag }) => tag)].join(" "))
      })
    await pressKeys(page, "Control+b")
    // Near the end of the old clip, and so on the part behind the cut, which exists only once the
    // edit has been carried out. The drop is sent without waiting for that.
    await drop(0.9, { items: [{ mimeType: "application/x-pelmor-effect", data: "effect.blur" }] })
    await drop(0.1, { files: [join(process.env.HOME!, "film/assets/talk.mp4")] })
    await vi.waitFor(async () => expect(await clips()).toHaveLength(10))
    expect(await clips()).toContain("3.2 effect")
  })
})

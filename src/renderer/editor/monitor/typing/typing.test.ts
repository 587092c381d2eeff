/*
 * Types into texts on the Program monitor with a real mouse and keyboard, then checks what ends up
 * in the film's source. One monitor is opened for all tests, and each test puts its own film in,
 * so none depends on what another left behind. Typing is opened by a double click or by
 * `editText`, and the source is looked at after it has ended. The cases cover places in turned,
 * scaled and wrapped text, composed input, and changes to the file during the typing.
 */
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { openMonitor, type TestMonitor } from "../test-monitor"

let monitor: TestMonitor
beforeAll(async () => {
  monitor = await openMonitor()
})
afterAll(() => monitor.close())

/**
 * Gives back the middle as it was before the typing began, so that a test can click there again.
 * The wait matters because keys pressed earlier would go to the editor as shortcuts.
 */
const open = async (id: string) => {
  const middle = await monitor.middle(id)
  await monitor.page.mouse.click(middle.x, middle.y, { count: 2 })
  await monitor.page.waitForSelector('[aria-label="Text"]')
  return middle
}

// Letters of one width, so that the middle of the text is between two of them.
test.each([
  ["Latin", 0.5, "HHHH", "x", "HHxHH"],
  ["Latin", 4, "HHHH", "x", "HHxHH"],
  ["Arabic", 0.5, "اااا", "ب", "ااباا"],
  ["Arabic", 4, "اااا", "ب", "ااباا"],
  ["Japanese on three lines", 0.5, '{"日本日本\\n国国国国\\n日本日本"}', "語", "国国語国国"],
  ["Japanese on three lines", 1, '{"日本日本\\n国国国国\\n日本日本"}', "語", "国国語国国"],
  ["Japanese that wraps", 4, "日本".repeat(6), "語", "日本日本日本語日本日本日本"],
])("%s is typed where the letters are drawn, at %f times its size", async (name, zoom, text, typed, expected) => {
  // Japanese letters are as wide as the font size, 80, so 325 holds four of them. Twelve letters
  // make three lines, and the middle lies after the sixth, inside the second line.
  const width = name.endsWith("wraps") ? "width={325}" : ""
  await monitor.show(
    `<text id="title" x={500} y={300} fontSize={80} color="white" rotation={-20} ${width}>${text}</text>`,
  )
  await monitor.look("title", zoom)
  const { x, y } = await open("title")
  // Opening selects the whole text. This click puts a caret in its place; without it the typed
  // letter would replace everything.
  await monitor.page.mouse.click(x, y)
  await monitor.page.keyboard.type(typed)
  await monitor.page.keyboard.press("Escape")
  await monitor.written(expected)
})

test("the arrows go by the lines that show, and an input method composes in place", async () => {
  await monitor.show(
    `<text id="title" x={500} y={300} width={400} fontSize={80} color="white">one two three four</text>`,
  )
  await open("title")
  const { keyboard } = monitor.page
  const session = await monitor.page.createCDPSession()
  // ArrowRight leaves the selection at its end, on the line "three four". ArrowUp goes to "one
  // two", and End stops at 7, before the blank at which the line breaks.
  for (const key of ["ArrowRight", "ArrowUp", "End"] as const) await keyboard.press(key)
  // Three provisional letters stand in the text until the next call puts the two final ones in
  // their place.
  await session.send("Input.imeSetComposition", { text: "にほん", selectionStart: 3, selectionEnd: 3 })
  await session.send("Input.insertText", { text: "日本" })
  // Enter alone would add a line; with Control it ends the typing.
  await keyboard.down("Control")
  await keyboard.press("Enter")
  await keyboard.up("Control")
  await monitor.written("one two日本 three four")
})

test("what was typed is kept by a click elsewhere, and nothing is written of what stayed the same", async () => {
  await monitor.show(`<text id="title" x={500} y={300} fontSize={80} color="white">Before</text>`)
  const before = await monitor.source()
  // The first round changes nothing and ends with Escape. The comparison further down shows that
  // it wrote nothing, and also that "After" isn't written while the typing goes on.
  await open("title")
  await monitor.page.keyboard.press("Escape")
  await open("title")
  await monitor.page.keyboard.type("After")
  expect(await monitor.source()).toBe(before)
  // A press on an empty place takes the focus from the field, which ends the typing, and leaves
  // nothing selected.
  await monitor.page.mouse.click(40, 120)
  await monitor.written(">After</text>")
  expect(await monitor.selected()).toEqual([])
})

test("a text that begins later is written in its first frame, so that what is keyed there starts with it", async () => {
  await monitor.show(`<text id="title" start={1} end={3} x={500} y={300} fontSize={80} color="white">Later</text>`)
  await monitor.page.evaluate(() => __pelmorEditor.project()!.canvas()!.editText("index.tsx:title"))
  await monitor.page.waitForSelector('[aria-label="Text"]')
  // The playhead has to be at 1 s, the start of the text, as the text doesn't show before that.
  expect(await monitor.page.evaluate(() => __pelmorEditor.project()!.playhead.time())).toBe(1)
  await monitor.page.keyboard.press("Escape")
})

test("what is typed goes to its own text, though somebody puts another use of the component before it", async () => {
  const { page } = monitor
  const file = join(await page.evaluate(() => __pelmorEditor.project()!.info()!.dir), "index.tsx")
  // Joined with the same indent as in the film, so that the last check can look for all uses as
  // one piece of the source.
  const uses = (...words: string[]) => words.map((word) => `<Title words="${word}" />`).join("\n      ")
  const film = (...words: string[]) => `const Title = ({ words }) => <text id="words" x={500} y={300}>{words}</text>
export default () => (
  <stage id="stage">
    <scene id="main" width={1920} height={1080}>
      ${uses(...words)}
    </scene>
  </stage>
)
`
  // Each use draws one text, so their number tells when the picture shows the newly written film.
  const shown = (count: number) =>
    page.waitForFunction(
      (count) => __pelmorEditor.project()!.picture.mount()?.world.byTag("text").length === count,
      {},
      count,
    )
  await writeFile(file, film("One", "Two"))
  await shown(2)
  await page.evaluate(() => {
    const project = __pelmorEditor.project()!
    // Both texts have the id "words", so the second is found by its order and named by its source.
    project.canvas()!.editText(project.picture.mount()!.world.byTag("text")[1]!.source!)
  })
  await page.waitForSelector('[aria-label="Text"]')
  await page.keyboard.type("Second")
  // The file changes while "Second" is being typed. The edited use moves from second to third
  // place, and a place remembered by number would now mean "One".
  await writeFile(file, film("Agent's", "One", "Two"))
  await shown(3)
  await page.keyboard.press("Escape")
  // "Two" alone is replaced; the use put in front and "One" stay as they are.
  await monitor.written(uses("Agent's", "One", "Second"))
})

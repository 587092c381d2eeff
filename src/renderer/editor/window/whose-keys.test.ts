/*
 * Checks which part of the window a key belongs to: the conversation, the chat list, a panel or
 * the film. One film with three chats serves all tests, and its title is selected anew before
 * each, so that a key which strays into the film shows as a lost selection or a changed source.
 * Order matters: the first test opens the conversation that the last one clicks in, and the last
 * one deletes from the film.
 */
import { readFile } from "node:fs/promises"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

const SOURCE = `export default () => (
  <stage id="stage">
    <scene id="main" width={640} height={360}>
      <text id="title" end={9}>Title</text>
      <marker id="one" time={2} name="First take" />
      <marker id="two" time={4} name="Second take" />
    </scene>
  </stage>
)
`
let editor: TestEditor
let page: Page
let file: string

beforeAll(async () => {
  editor = await startTestEditor()
  ;({ page, file } = await editor.openFilm(SOURCE))
  const [film] = editor.projects.records
  for (const title of ["Oldest", "Older", "Newest"]) {
    const { id } = await editor.chats.create({ harness: "claude", projectId: film!.id })
    const chat = editor.chats.store.get(id)
    editor.chats.store.save(chat, { title })
    editor.chats.store.addItem(chat, { id: "1", kind: "assistant", text: `${title} words of an agent.` })
  }
})
afterAll(() => editor.close())

// A source is named by its file and the element's id.
beforeEach(() => page.evaluate(() => __pelmorEditor.project()!.selection.set(["index.tsx:title"])))

const press = (...keys: string[]) => pressKeys(page, ...keys)
const click = (selector: string) => page.locator(selector).click()
const selected = () => page.evaluate(() => __pelmorEditor.project()!.selection.sources())
const selectedText = () => page.evaluate(() => getSelection()!.toString())
const focused = () => page.evaluate(() => document.activeElement!.textContent)

test("keys pressed in a conversation select and copy its text, and leave the film alone", async () => {
  await click('[data-tip="Chat history"]')
  await click("::-p-text(Newest)")
  await click("::-p-text(words of an agent)")
  // In the film the first three would delete, cut and deselect. Here the title has to stay
  // selected, and Control+a takes the words of the message alone.
  await press("Delete", "Control+x", "Escape", "Control+a")
  expect([await selectedText(), await selected()]).toEqual(["Newest words of an agent.", ["index.tsx:title"]])
  // Notes what is selected at the moment of copying, so the clipboard itself needn't be read.
  await page.evaluate(() =>
    addEventListener("copy", () => document.body.setAttribute("data-copied", `${getSelection()}`)),
  )
  await press("Control+c")
  expect(await page.$eval("body", ({ dataset }) => dataset.copied)).toBe("Newest words of an agent.")
  expect(await readFile(file, "utf8")).toBe(SOURCE)
})

test("after a chat is deleted the next one has the focus", async () => {
  await click('[data-tip="Chat history"]')
  // It takes two presses of Delete to remove one chat. Older goes first and the focus falls to
  // Oldest. When that goes too, no row follows, and the focus turns back to Newest.
  await press("ArrowDown", "ArrowDown", "Delete", "Delete")
  await vi.waitFor(async () => expect(await focused()).toContain("Oldest"))
  await press("Delete", "Delete")
  await vi.waitFor(async () => expect(await focused()).toContain("Newest"))
  await press("Escape")
  // Escape has closed the list without reaching the film's selection.
  expect(await selected()).toEqual(["index.tsx:title"])
})

test("in any list, the row after one that goes has the focus", async () => {
  // Builds a bare list by hand, so that no list's own code can be what moves the focus.
  const left = await page.evaluate(async () => {
    document.body.insertAdjacentHTML(
      "beforeend",
      `<ul id="rows">${["a", "b", "c"].map((name) => `<li><i></i><button>Open ${name}</button><button>Remove ${name}</button></li>`).join("")}</ul>`,
    )
    const rows = document.querySelector("#rows")!
    const seen: (string | null)[] = []
    // Buttons count through all rows: 0 and 1 are in a, 2 and 3 in b, so this is "Remove b".
    rows.querySelectorAll("button")[3]!.focus()
    while (rows.children.length > 1) {
      document.activeElement!.closest("li")!.remove()
      // The focus moves after the removal, so a frame passes before it is read.
      await new Promise(requestAnimationFrame)
      seen.push(document.activeElement!.textContent)
    }
    rows.remove()
    return seen
  })
  // Once b is gone the same button of c has the focus. c was last, so after it the row before
  // takes over.
  expect(left).toEqual(["Remove c", "Remove a"])
})

test("Delete is about what was picked last: files and markers in their panels, and clips in the film", async () => {
  await click('::-p-aria([name="Versions"][role="button"])')
  // A click on the heading picks the panel but nothing in it, so Delete has nothing to remove, in
  // the film either.
  await click("aside[aria-label=Versions] h2")
  await press("Delete")
  expect(await selected()).toEqual(["index.tsx:title"])
  await click('::-p-aria([name="Markers"][role="button"])')
  await click("aside[aria-label=Markers] ::-p-text(Second take)")
  await press("Delete")
  await vi.waitFor(async () => expect(await readFile(file, "utf8")).not.toContain("Second take"))
  // The title was selected all along, yet only the marker picked last has gone.
  expect(await readFile(file, "utf8")).toContain("Title")
  // The clip takes the keys from the conversation.
  await click("::-p-text(words of an agent)")
  await click("[data-place=timeline] ::-p-text(Title)")
  await press("Delete")
  await vi.waitFor(async () => expect(await readFile(file, "utf8")).not.toContain("Title"))
})

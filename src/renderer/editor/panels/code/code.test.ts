/*
 * Checks the helpers of the code panel on plain values, and the editor itself in a browser page
 * that is opened once for the whole run. Its files are written and read through the project's own
 * calls, which stand in for somebody else at work on the same disk. The tests on notes.md form a
 * chain: each one starts from the text, the open file and the unsaved state that the one before
 * left, so they can't be reordered or run alone. The last test makes a file of its own.
 */
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"
import { mistakesIn } from "./editor/mistakes"
import { stampedIds } from "./editor/stamped-ids"
import { fileIcon, fileView, formatBytes } from "./file-kinds"
import { fileTree, visibleRows } from "./file-tree"

// Case doesn't matter, the last extension decides, and neither a leading dot nor a dot in a
// folder's name counts as one.
test.each([
  ["a.JPG", "image", "fileMedia"],
  ["a.svg", "image", "fileMedia"],
  ["backup.tar.gz", "binary", "fileZip"],
  ["model.onnx", "binary", "fileBinary"],
  [".gitignore", "plain", "file"],
  ["notes.v2/Makefile", "plain", "file"],
  ["part.tsx", "tsx", "fileCode"],
  ["tsconfig.json", "json", "json"],
])("%s opens as %s", (path, kind, icon) => {
  const view = fileView(path)
  expect([view.kind === "text" ? view.lang : view.kind, fileIcon(path)]).toEqual([kind, icon])
})

test("folders come before files, numbers count by their value, and a folded folder hides what it holds", () => {
  const tree = fileTree(["z.md", "b/2.txt", "a.tsx", "B10.txt", "B9.txt", "b/a/x.css", "A/y.txt"])
  // The callback names the folders that stand open: b lists its two entries, while A and b/a keep
  // y.txt and x.css back.
  const rows = visibleRows(tree, (folder) => folder === "b").map(({ path, depth }) => `${depth} ${path}`)
  expect(rows).toEqual(["0 A", "0 b", "1 b/a", "1 b/2.txt", "0 a.tsx", "0 B9.txt", "0 B10.txt", "0 z.md"])
  // GB is the largest unit, so 5 × 1024⁴ bytes read as 5120 GB.
  expect([512, 1536, 20 * 1024 ** 2, 5 * 1024 ** 4].map(formatBytes)).toEqual(["512 B", "1.5 KB", "20 MB", "5120 GB"])
})

test("what the build says of a file is found on its lines", () => {
  // A place can lead the message, as 12:4, or close it, as (8:42). The line for cut.tsx and the
  // code excerpt below must both be left out.
  const error = `index.tsx:12:4: There is no ./cut\ncut.tsx:1:1: Odd\nindex.tsx: Unexpected token, expected "}" (8:42)\n\n   6 | x`
  expect(mistakesIn("index.tsx", error)).toEqual([
    { line: 12, text: "There is no ./cut" },
    { line: 8, text: 'Unexpected token, expected "}"' },
  ])
})

let view: OpenView
let page: Page

beforeAll(async () => {
  view = await openView("code")
  page = view.page
  // The \r\n breaks matter to the first save, which has to write them back.
  await write("notes.md", "one\r\ntwo\r\n")
  await write("other.md", "other")
})
afterAll(() => view?.close())

/** As an agent would, past the editor. */
const write = (path: string, text: string) =>
  page.evaluate((path, text) => pelmor.invoke("project:write-file", __pelmorEditor.project()!.id, path, text), path, text) // biome-ignore format: short
const onDisk = (path: string) =>
  page.evaluate((path) => pelmor.invoke("project:read-file", __pelmorEditor.project()!.id, path), path)
/**
 * Lines are joined with a bar, so the breaks show in what a test expects.
 */
const shown = () => page.$$eval(".cm-line", (lines) => lines.map(({ textContent }) => textContent).join("|"))
const shows = (text: string) => vi.waitFor(async () => expect(await shown()).toBe(text))
const title = () => page.$eval("section header span", ({ textContent }) => textContent)
const button = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`)
const open = async (path: string) => {
  await (await page.waitForSelector(`[data-path="${path}"]`))!.click()
  // The label tells this file's editor from the one that was open before, and the content appears
  // only once the text has been read.
  await page.waitForSelector(`section[aria-label="${path}"] .cm-content`)
}
const typeAtEnd = async (text: string) => {
  await page.click(".cm-content")
  // Control+End puts the cursor behind the last character, wherever the click left it. Control has
  // to be up again before typing, or the letters would act as shortcuts.
  for (const key of ["Control", "End"] as const) await page.keyboard.down(key)
  for (const key of ["End", "Control"] as const) await page.keyboard.up(key)
  await page.keyboard.type(text)
}
const save = async () => {
  await page.keyboard.down("Control")
  await page.keyboard.press("s")
  await page.keyboard.up("Control")
}

test("typed text is saved with the line breaks of its file, and a change on disk shows at once", async () => {
  await open("notes.md")
  await typeAtEnd("three")
  expect(await title()).toBe("notes.md •")
  await save()
  await vi.waitFor(async () => expect(await title()).toBe("notes.md"))
  expect(await onDisk("notes.md")).toBe("one\r\ntwo\r\nthree")
  // Nothing is unsaved here, so the editor takes the new text without asking.
  await write("notes.md", "one\nnew\nthree")
  await shows("one|new|three")
})

test("a save never writes over somebody else's, unless the person says so", async () => {
  await typeAtEnd(" mine")
  // The save expects the text that was last read, finds "theirs" instead and is refused; neither
  // side loses its words.
  await write("notes.md", "theirs")
  await save()
  await page.waitForSelector("[role=alert]")
  expect([await onDisk("notes.md"), await shown()]).toEqual(["theirs", "one|new|three mine"])
  await button("Revert").click()
  await shows("theirs")
  expect(await page.$("[role=alert]")).toBeNull()

  await typeAtEnd(" and mine")
  await write("notes.md", "theirs again")
  await save()
  await button("Overwrite").click()
  // "theirs" with " and mine" typed behind it replaces "theirs again" as a whole.
  await vi.waitFor(async () => expect(await onDisk("notes.md")).toBe("theirs and mine"))
  await vi.waitFor(async () => expect(await title()).toBe("notes.md"))
})

test("unsaved text waits while another file is open", async () => {
  await typeAtEnd("!")
  await open("other.md")
  expect(await shown()).toBe("other")
  await open("notes.md")
  expect([await shown(), await title()]).toEqual(["theirs and mine!", "notes.md •"])
})

test("unsaved text is there again after the window has ended", async () => {
  // Leaving with unsaved text can raise a dialog that would hold up the reload, so the answer has
  // to be in place first.
  page.once("dialog", (dialog) => dialog.accept())
  // The draft may reach storage a little after the typing, and a reload before that would lose it.
  await vi.waitFor(async () => {
    const kept = await page.evaluate(() => JSON.stringify(localStorage))
    expect(kept).toContain("theirs and mine!")
  })
  await page.reload()
  await open("notes.md")
  await shows("theirs and mine!")
  expect(await title()).toBe("notes.md •")
  await typeAtEnd("?")
  await save()
  await vi.waitFor(async () => expect(await onDisk("notes.md")).toBe("theirs and mine!?"))
  // Once saved, the draft must be gone, or it would come back over the file at the next opening.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain("theirs and mine!")
})

test.each([
  ["<a x={1} /><b>", '<a x={1} id="k2" /><b id="m3">', ['8  id="k2"', '13  id="m3"']],
  ["<a />", '<a id="k2" y={1} />', undefined],
  ["<a />", "<b />", undefined],
])("ids that a build gave %s are told from other changes", (before, after, expected) => {
  // Places count in the text before the change: `<a x={1}` is 8 characters long, and `<b` ends at
  // 13.
  expect(stampedIds(before, after)?.map(({ at, text }) => `${at} ${text}`)).toEqual(expected)
})

test("ids that a build writes into the file don't stop who goes on typing there", async () => {
  await write("part.tsx", "export const Part = () => <rect />\n")
  await open("part.tsx")
  await typeAtEnd("// a")
  await save()
  // Typed right after the save without another click, so the file and the editor differ by these
  // letters when the ids arrive.
  await page.keyboard.type("nd more")
  await write("part.tsx", 'export const Part = () => <rect id="k2" />\n// a')
  await shows('export const Part = () => <rect id="k2" />|// and more')
  // This passes without a conflict only if taking the ids also moved the text that the next save
  // expects.
  await save()
  await vi.waitFor(async () =>
    expect(await onDisk("part.tsx")).toBe('export const Part = () => <rect id="k2" />\n// and more'),
  )
})

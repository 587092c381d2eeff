/*
 * Drives the research page in a browser window, while topics come in from the main process through
 * `editor.research`. The tests share one workspace, chat and page, and they run in order: the
 * second still counts on the two topics handed in by `beforeAll`. What the page shows is waited
 * for, since each click and each hand-in reaches it with a delay. What ends up on disk is read
 * straight from the files.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { ElementHandle, Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { startTestEditor, type TestEditor } from "./test-editor"

let editor: TestEditor
let page: Page
let workspace: string
let dir: string
let chat: string

/**
 * `more` is spread last, so a test can replace a default, as with `format` and `length` for "The
 * diver".
 */
const topic = (title: string, more: object = {}) => ({
  ...{ title, hook: "It sank.", angle: "From below", format: "short", length: "45 s", why: "You dive" },
  ...{ demand: "Many ask", competition: "Nobody shows it", score: 9, scoreReason: "New" },
  evidence: [{ source: "reddit", url: "https://www.reddit.com/r/a/comments/1", title: "Who saw it?", upvotes: 1520 }],
  ...more,
})
const submit = (...topics: object[]) => editor.research.submit(chat, { summary: "People ask about wrecks.", topics })

beforeAll(async () => {
  editor = await startTestEditor()
  const open = editor.workspaces.current()!
  workspace = open.id
  dir = open.dir
  chat = (await editor.chats.create({ harness: "claude", purpose: "research", workspace })).id
  await submit(topic("The wreck"), topic("The diver", { format: "long", length: "9 min" }))
  page = await editor.open()
  await click('[aria-label="Research"]')
})
afterAll(() => editor.close())

const find = async (selector: string) => (await page.waitForSelector(selector)) as ElementHandle<HTMLElement>
const click = async (selector: string) => (await find(selector)).click()
const says = (text: string) => find(`::-p-text(${text})`)
const titles = () => page.$$eval("article > button b", (names) => names.map(({ textContent }) => textContent))
/**
 * Compares the whole list with its order and tries again until it fits. Called without names, it
 * waits until no card is left.
 */
const shows = (...names: string[]) => vi.waitFor(async () => expect(await titles()).toEqual(names))
/**
 * The label is matched by its start, so no title in these tests may begin with another one.
 */
const inCard = (title: string, what: string) => `article:has([aria-label^="${title}"]) ${what}`

test("a topic is saved, dismissed, and becomes a project with its brief", async () => {
  await shows("The wreck", "The diver")
  await click(inCard("The diver", '[aria-label="Dismiss"]'))
  await shows("The wreck")
  await click("::-p-text(Show 1 Dismissed)")
  await click(inCard("The diver", '[aria-label="Restore"]'))
  await click(inCard("The diver", '[aria-label="Save"]'))
  await click("[role=tab]:has(small)::-p-text(Saved)")
  await shows("The diver")
  await click(inCard("The diver", "button[aria-label$=details]"))
  // The 1520 upvotes of the evidence are shortened to 1.5k.
  await says("Reddit · 1.5k upvotes")
  await click("dialog ::-p-text(Start Project)")
  await says("New Project from Topic")
  await click("dialog dialog ::-p-text(Other format)")
  // Escape gives up the choice of the other format but has to leave the topic's details open,
  // where the evidence still stands. The project started after that is expected at 1920 by 1080.
  await page.keyboard.press("Escape")
  await says("Who saw it?")
  await click("dialog ::-p-text(Start Project)")
  await click("dialog dialog [type=submit]")
  await says("Started The diver, with the research in its brief.md.")
  const [project] = editor.projects.records
  expect(await readFile(join(project!.dir, "brief.md"), "utf8")).toContain("# The diver\n")
  expect(await readFile(join(project!.dir, "index.tsx"), "utf8")).toContain("width={1920} height={1080}")
  await page.keyboard.press("Escape")
  await click("[role=tab]::-p-text(Topics)")
  await find(inCard("The diver", "::-p-text(Open Project)"))
})

test("what an agent hands in shows at once, and what broke off before it hides nothing", async () => {
  await click("[role=tab]::-p-text(History)")
  await submit(topic("The lighthouse"))
  await shows("The lighthouse", "The wreck", "The diver")
  await says("2 sets, 3 topics")

  // Starts a second ahead, so that this run counts as later than the lighthouse set that was just
  // handed in.
  const run = {
    status: "failed",
    error: "The model was down.",
    startedAt: Date.now() + 1000,
    label: "Codex",
    topics: [],
  }
  await mkdir(join(dir, ".pelmor/research"), { recursive: true })
  // Written past the app, straight into the folder. Going to the projects and back has the page
  // look at the research afresh.
  await writeFile(join(dir, ".pelmor/research/2030-01-01T00-00-00Z.json"), JSON.stringify(run))
  await click('[aria-label="Projects"]')
  await click('[aria-label="Research"]')
  await click("[role=tab]::-p-text(History)")
  await click("::-p-text(Research with Codex)")
  await says("The model was down.")
  await shows()
  await click("::-p-text(Show Latest)")
  await says("The latest research failed")
  await shows("The lighthouse", "The wreck", "The diver")
})

test("a method that an agent changed meanwhile is only overwritten when the person says so", async () => {
  const file = join(dir, ".pelmor/research.md")
  await click("::-p-text(Method)")
  const field = await find('textarea[aria-label="research.md"]')
  await field.type("Mine. ")
  // The file changes on disk while the field holds unsaved words, so saving has to ask first.
  // Until Overwrite is clicked, the 5 must still be there.
  await writeFile(file, "## Number of topics\n5\n")
  await page.keyboard.down("Control")
  await page.keyboard.press("s")
  await page.keyboard.up("Control")
  await says("The content of the file is newer")
  expect(await readFile(file, "utf8")).toContain("5")
  await click("dialog button::-p-text(Overwrite)")
  await vi.waitFor(async () => expect(await readFile(file, "utf8")).toMatch(/^Mine\. # How to research/))
  // The 10 topics come from the text in the field, which shows that the 5 from the disk is gone.
  await says("last 1 month · 10 topics")
  await page.keyboard.press("Escape")
})

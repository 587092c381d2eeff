/*
 * Drives the projects page in a real browser against a test editor, and checks the outcome in the
 * page, in the editor's records and in the files on disk. The tests share one editor and one page
 * and build on each other: the project that the first one makes is renamed and copied by the
 * second, and later ones rely on those names. So they must run in order, and each has to leave the
 * page with its dialogs closed and the list in view.
 */
import { mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { ElementHandle, Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { ffmpeg } from "../../../main/media/ffmpeg"
import { localAt, localIso } from "../../../shared/publish/schedule"
import { startTestEditor, type TestEditor } from "./test-editor"

let editor: TestEditor
let page: Page

beforeAll(async () => {
  editor = await startTestEditor()
  page = await editor.open()
})
afterAll(() => editor.close())

/**
 * Waits for the element to appear and fails by timeout if it doesn't, so a bare find serves as an
 * assertion in these tests.
 */
const find = async (selector: string) => (await page.waitForSelector(selector)) as ElementHandle<HTMLElement>
const click = async (selector: string) => (await find(selector)).click()
/**
 * Disabled items don't match, so choosing one waits until it is enabled or times out.
 */
const choose = (text: string) => click(`[role=menu] [role^=menuitem]:not([aria-disabled=true]) ::-p-text(${text})`)
const showProjects = () => click('[aria-label="Projects"]')
const films = () => page.$$eval("[role=listitem] h3", (names) => names.map(({ textContent }) => textContent))
/**
 * Polls until the names are exactly these, in this order.
 */
const lists = (names: string[]) => vi.waitFor(async () => expect(await films()).toEqual(names))
const record = (name: string) => editor.projects.records.find((project) => project.name === name)!
/**
 * Reads the plan from package.json in the project's folder, so what is checked has really been
 * saved.
 */
const planOf = async (name: string) => JSON.parse(await readFile(join(record(name).dir, "package.json"), "utf8")).plan
/**
 * Saving lags behind the page, hence the polling. An expected undefined means that package.json
 * has no plan at all.
 */
const isPlanned = (name: string, plan: object | undefined) =>
  vi.waitFor(async () => expect(await planOf(name)).toEqual(plan))

async function openMenu(name: string): Promise<void> {
  await click(`[aria-label="More for ${name}"]`)
}

/** Without a person's hand on a real pointer the browser can't carry anything, so the page is told of each step. */
async function drag(from: string, to: string): Promise<void> {
  await (await find(from)).evaluate(
    (item, target) => {
      // All the steps share one DataTransfer, so what dragstart puts into it is there for the
      // drop.
      const dataTransfer = new DataTransfer()
      const tell = (element: Element, type: string) =>
        element.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
      tell(item, "dragstart")
      // dispatchEvent returns false when a handler called preventDefault, which is how a target
      // accepts a drag. True therefore means that nobody took it, and as in a real drag no drop
      // follows.
      const isRefused = tell(target, "dragover")
      if (!isRefused) tell(target, "drop")
    },
    await find(to),
  )
}

test("a folder of footage that is dropped on the page becomes a project of its size", async () => {
  const card = join(editor.home, "Harbour")
  const film = join(card, "Day 1", "Harbour.mp4")
  await mkdir(dirname(film), { recursive: true })
  // One second of a generated picture, upright and at 25 frames per second, so that the size and
  // rate offered later can have come from the footage alone.
  await ffmpeg(["-f", "lavfi", "-i", "testsrc2=s=540x960:r=25:d=1", "-pix_fmt", "yuv420p", film])
  await find("::-p-text(Start an edit)")
  const session = await page.createCDPSession()
  // The folder is dropped and not the film, which lies one level deeper in "Day 1".
  const data = { items: [], files: [card], dragOperationsMask: 1 }
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { type, x: 700, y: 500, data })
  }
  // textContent joins neighbouring elements without a space, which is why the pattern has
  // "footage540" and "960Matches".
  const dialog = await find("dialog")
  expect(await dialog.evaluate(({ textContent }) => textContent)).toMatch(
    /Match footage540 × 960Matches Harbour\.mp4\..*Match footage \(25 fps\)/,
  )
  await page.keyboard.press("Enter")
  await page.waitForFunction(() => __pelmorEditor.project()?.libraries.own.assets().length === 1)
  // The project is called after the dropped folder, and its scene has the 540 by 960 of the film.
  const source = await readFile(join(record("Harbour").dir, "index.tsx"), "utf8")
  expect(source).toContain('name="Main" width={540} height={960} fill="black"')
  // A frame that fits this film is no choice for the next one.
  expect(await page.evaluate(() => localStorage.getItem("pelmor:new-project"))).toBeNull()
})

test("a project is renamed in its place, but not with Escape, and copied", async () => {
  await showProjects()
  await openMenu("Harbour")
  await choose("Rename")
  await find('[aria-label="Project name"]:focus')
  await page.keyboard.type("Nothing")
  await page.keyboard.press("Escape")
  // The menu is looked up by the old name, so this times out if Escape had let "Nothing" through.
  await openMenu("Harbour")
  await choose("Rename")
  await find('[aria-label="Project name"]:focus')
  // Nothing is cleared first: what is typed has to replace the old name. The dot in it must not be
  // taken for the start of a file extension.
  await page.keyboard.type("Dawn v1.2")
  await page.keyboard.press("Enter")
  await lists(["Dawn v1.2"])
  await find("::-p-text(Renamed to Dawn v1.2. Its folder has the new name too.)")
  await openMenu("Dawn v1.2")
  await choose("Duplicate")
  await lists(["Dawn v1.2", "Dawn v1.2 copy"])
})

test("a project that leaves the list is not held open", async () => {
  const { id } = await editor.projects.create("Short-lived")
  await (await find("::-p-text(Short-lived)")).click({ count: 2 })
  // Waits for info() too, so that the project is fully open before it is removed. The id is passed
  // as an argument because the function runs in the browser and can't see variables of the test.
  await page.waitForFunction((id) => __pelmorEditor.project()?.id === id && __pelmorEditor.project()?.info(), {}, id)
  await editor.projects.remove(id)
  await lists(["Dawn v1.2", "Dawn v1.2 copy"])
  expect(await page.evaluate(() => __pelmorEditor.project())).toBeNull()
})

test("a date is saved once it is whole, and moves when the project is dragged to another day", async () => {
  await openMenu("Dawn v1.2")
  await choose("Edit Plan…")
  const date = await find('[aria-label="Publish date"]')
  // The editor writes dates as the browser's language has them.
  await date.focus()
  // Month, day and year are typed as one run of digits, and the field moves on by itself: 01, 15,
  // 2027 is saved as 2027-01-15.
  await page.keyboard.type("01152027")
  await page.keyboard.press("Enter")
  await isPlanned("Dawn v1.2", { publishAt: "2027-01-15" })
  // A time is typed right behind the date, before that can have been saved.
  await date.focus()
  await page.keyboard.type("02162027")
  await page.focus('[aria-label="Publish time (optional)"]')
  await page.keyboard.type("0930AM")
  // Moves the date but has to keep the time just typed. The day depends on when the test runs, so
  // the check below looks at 09:30 alone.
  await click("[role=dialog] ::-p-text(In a week)")
  await vi.waitFor(async () => expect((await planOf("Dawn v1.2")).publishAt).toMatch(/T09:30:00/))
  // The date was all that the plan held, so clearing it removes the plan and doesn't leave an
  // empty one.
  await click('[aria-label="Clear the date"]')
  await isPlanned("Dawn v1.2", undefined)
  // Puts the project on today's date, so that the calendar opened next has something to drag.
  await click("[role=dialog] ::-p-text(Today)")
  await find("[data-today] ::-p-text(Today)")
  await page.keyboard.press("Escape")

  await click('[aria-label="Calendar"]')
  // The cells are addressed by their position in the grid, since their dates change with the day
  // of the run.
  const days = await page.$$eval("[role=gridcell]", (cells) => cells.map((cell) => cell.ariaLabel))
  const on = (day: number) => `[aria-label="${days[day]}"] ::-p-text(Dawn v1.2)`
  await drag('[role=gridcell] [draggable="true"]', `[aria-label="${days[9]}"]`)
  await page.locator(on(9)).click({ button: "right" })
  await choose("Rename")
  // The field must open in the calendar cell, where the menu was opened.
  await find(`[aria-label="${days[9]}"] [aria-label="Project name"]:focus`)
  await page.keyboard.press("Escape")

  // Nobody can ask YouTube, so what waits there keeps its day, and the project with it.
  const { publishAt } = await planOf("Dawn v1.2")
  // Six in the evening on the day of days[9], where the first drag left the project.
  const at = localIso(localAt(publishAt!, "18:00"))
  const waiting = { platform: "youtube", visibility: "scheduled", status: "processed", publishAt: at }
  const account = { id: "UC", name: "Ada" }
  const video = { ...waiting, id: "youtube:v1", postId: "v1", url: "", title: "Dawn", account }
  const records = join(record("Dawn v1.2").dir, "publish.json")
  await writeFile(records, JSON.stringify({ records: [video] }))
  await drag(`[aria-label="${days[9]}"] [draggable="true"]`, `[aria-label="${days[11]}"]`)
  await find('::-p-text("Dawn" still goes public on YouTube)')
  await find(on(9))
  // The refused move leaves the project on days[9], and its plan now has the exact time of the
  // waiting video.
  expect((await planOf("Dawn v1.2")).publishAt).toBe(at)
  // What can't be read may be a video that nobody took back.
  await writeFile(records, "{,}")
  await page.locator(on(9)).click({ button: "right" })
  await choose("Move to Trash…")
  await find("dialog ::-p-text(A video of it may still go public on YouTube)")
  // Declines the warning, as the project is still needed below.
  await page.keyboard.press("Escape")
  // Without the records nothing holds the project to its day, and the next drag may take its date
  // away.
  await rm(records)
  await drag(`[aria-label="${days[9]}"] [draggable="true"]`, '[aria-label="No date"]')
  await isPlanned("Dawn v1.2", undefined)
  // The tests that follow look for projects in the list.
  await click('[aria-label="List"]')
})

test("labels filter the list, and one that is renamed takes its projects along", async () => {
  await click('[aria-label="Filter by label"]')
  await choose("Edit Labels…")
  // The line break at the end is typed as Enter, which adds the label.
  await (await find('[aria-label="New label"]')).type("Short\n")
  await (await find('[aria-label="New label"]')).type("Sponsor\n")
  const workspace = editor.workspaces.current()!.id
  const turnAround = () => editor.workspaces.setLabels(workspace, (labels) => labels.toReversed())
  await editor.workspaces.addLabel(workspace, "Gone")
  await turnAround()
  const name = await find('[aria-label="Name of Short"]')
  // Gives the project the old name of the label, so that the renaming has something to take along.
  await openLabelled("Dawn v1.2", "Short")
  await find('[aria-label="Name of Gone"]')
  // Three clicks select the whole name, so typing replaces it.
  await name.click({ count: 3 })
  await page.keyboard.type("Sho")
  // Neither a label that goes meanwhile nor another order takes the name that is being typed.
  await turnAround()
  await editor.workspaces.removeLabel(workspace, "Gone")
  // The last letters are typed after the page has caught up with both changes. If its redrawing
  // had taken the focus or the text, the label wouldn't come out as "Shorts".
  await page.waitForFunction(() => !document.querySelector('[aria-label="Name of Gone"]'))
  await page.keyboard.type("rts\n")
  await isPlanned("Dawn v1.2", { labels: ["Shorts"] })
  await click("dialog ::-p-text(Done)")
  await click('[aria-label="Filter by label"]')
  await choose("Shorts")
  await lists(["Dawn v1.2"])
  await click("::-p-text(Clear)")
  await lists(["Dawn v1.2", "Dawn v1.2 copy"])
})

/**
 * Defined below the test that calls it, which works because tests run after the whole module has
 * been evaluated.
 */
const openLabelled = (name: string, label: string) => editor.projects.setPlan(record(name).id, { labels: [label] })

test("a project moves to a new workspace, which has its own page", async () => {
  await click('[aria-label="Switch workspace"]')
  await choose("New Workspace…")
  await (await find("dialog input")).type("Client")
  await click("dialog button:not([type=submit])::-p-text(Create)")
  await page.waitForFunction(() => !document.querySelector("dialog"))
  // The new workspace starts without projects, so the page for a first edit stands where the list
  // was.
  await find("::-p-text(Start an edit)")
  await click('[aria-label="Switch workspace"]')
  await choose("My workspace")
  await openMenu("Dawn v1.2 copy")
  await choose("Move to Workspace")
  await choose("Client")
  // The copy has left this workspace, and the check after the next switch finds it in the other.
  await lists(["Dawn v1.2"])
  await click('[aria-label="Switch workspace"]')
  await choose("Client")
  await lists(["Dawn v1.2 copy"])
})

test("what an agent writes into workspace.md is not written over unasked", async () => {
  await click('[aria-label="Switch workspace"]')
  await choose("Workspace Settings…")
  const text = await find('[aria-label="workspace.md"]')
  await text.type("Mine. ")
  const { id } = editor.workspaces.current()!
  // This change goes through the editor, which tells the page, so the notice appears before
  // anything is saved.
  await editor.workspaces.setIdentity(id, "By an agent.")
  await find("::-p-text(Changed since you started editing)")
  await click("dialog ::-p-text(Save)")
  await find("::-p-text(Replace the newer workspace.md?)")
  // Escape declines to replace, and Revert then takes the newer text into the field.
  await page.keyboard.press("Escape")
  await click("dialog ::-p-text(Revert)")
  await vi.waitFor(async () =>
    expect(await text.evaluate((area) => (area as HTMLTextAreaElement).value)).toBe("By an agent.\n"),
  )
  // The file itself is what most agents write, and nothing tells of that.
  await text.type("Mine. ")
  const file = join(editor.workspaces.current()!.dir, ".pelmor/workspace.md")
  // Written past the editor, so no notice comes and the conflict has to be found when Save is
  // pressed.
  await writeFile(file, "On disk.\n")
  await click("dialog ::-p-text(Save)")
  await find("::-p-text(Replace the newer workspace.md?)")
  await page.keyboard.press("Escape")
  // The declined save must have left the file alone.
  expect(await readFile(file, "utf8")).toBe("On disk.\n")

  await page.reload()
  await click('[aria-label="Switch workspace"]')
  await choose("Workspace Settings…")
  const kept = await find('[aria-label="workspace.md"]')
  // The unsaved text survives the reload.
  expect(await kept.evaluate((area) => (area as HTMLTextAreaElement).value)).toContain("Mine. ")
  // Drops the kept draft, so that the dialog can close with nothing unsaved.
  await click("dialog ::-p-text(Revert)")
  await page.keyboard.press("Escape")
  await page.waitForFunction(() => !document.querySelector("dialog"))
})

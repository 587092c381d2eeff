/*
 * Drives an editor window through Puppeteer: files are dropped, inserted, renamed, sorted into
 * bins and deleted, and the outcome is read back from the page, the film's source and the disk.
 * One editor and one film are opened up front and shared, so the tests depend on their order: the
 * footage linked by the second one is what later ones select, rename and copy. Work that ends at
 * some later moment is polled with `vi.waitFor` or `waitForFunction`. Several tests undo their own
 * edits so that the next one starts from the same source.
 */
import { appendFile, copyFile, mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { ffmpeg } from "../../../main/media/ffmpeg"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

let editor: TestEditor
let page: Page
let film: string
/**
 * The folder that dropped files come from, apart from the film's own. Linked footage goes on
 * following these originals, which a later test relies on when it appends to one.
 */
let card: string
/** Until then no file gets its new name. */
let renaming: Promise<void> | undefined

beforeAll(async () => {
  // For other channels this gives false, and for a rename it gives undefined until a test sets
  // `renaming`, so waiting for it holds nothing up. Only a pending promise delays the answer.
  editor = await startTestEditor({ beforeAnswer: async (channel) => channel === "project:rename-asset" && renaming })
  card = join(editor.home, "card")
  await mkdir(card)
  const scene = `<scene id="main" width={1280} height={720} fps={25}><text id="title" end={3}>Sea</text></scene>`
  // Each take lasts two seconds. The test about takes on one track tells them from longer clips by
  // a length under three seconds, so keep them shorter than that.
  const take = ["-f", "lavfi", "-i", "testsrc2=s=64x36:r=25:d=2", "-pix_fmt", "yuv420p"]
  await ffmpeg([...take, join(card, "撮影 1.mp4")])
  await ffmpeg([...take, join(card, "撮影 2.mp4")])
  // This source has no duration and would run on without end; the limit of one frame is what lets
  // ffmpeg finish.
  await ffmpeg(["-f", "lavfi", "-i", "testsrc2=s=64x36", "-frames:v", "1", join(card, "logo.png")])
  const opened = await editor.openFilm(`export default () => (\n  <stage id="stage">\n    ${scene}\n  </stage>\n)\n`)
  page = opened.page
  film = dirname(opened.file)
  await page.locator('nav [aria-label="Project"]').click()
})
afterAll(() => editor.close())

/**
 * Gives the names in the order of the rows. A row that is being renamed shows an input in place of
 * its name, so it is missing here until the name is entered.
 */
const names = () => page.$$eval("[data-row] b", (rows) => rows.map((row) => row.textContent))
const source = () => readFile(join(film, "index.tsx"), "utf8")
/**
 * `$eval` rejects while no message is on show, so call it inside `vi.waitFor`, which then tries
 * again.
 */
const toast = () => page.$eval("[role=status][popover], [role=alert][popover]", (toast) => toast.textContent)
/**
 * A part of the text is enough to match, as with `words` for the captions file.
 */
const row = (name: string) => page.locator(`[data-row] ::-p-text(${name})`)

/** Lets files of the computer go somewhere in the window. */
async function dropFilesAt({ x, y }: { x: number; y: number }, ...files: string[]): Promise<void> {
  // The drag goes through the browser's own protocol because it has to carry real paths on disk,
  // which an event made by a script in the page can't.
  const session = await page.createCDPSession()
  const data = { items: [], files: files.map((name) => join(card, name)), dragOperationsMask: 1 }
  // The order matters: a drop only arrives where the drag has entered and been accepted before.
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { type, x, y, data })
  }
}
const dropFiles = (...files: string[]) => dropFilesAt({ x: 160, y: 300 }, ...files)

async function choose(name: string, entry: string): Promise<void> {
  await row(name).click({ button: "right" })
  await page.locator(`[role=menuitem] ::-p-text(${entry})`).click()
}

test("a place takes what is dragged onto it at once, without a further move", async () => {
  const isTaken = await page.evaluate(() => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([""], "take.mp4"))
    const entry = new DragEvent("dragenter", { dataTransfer, bubbles: true, cancelable: true })
    // `dispatchEvent` returns false when a listener cancelled the event, and cancelling is how a
    // page accepts a drag, hence the negation. The event has to be cancelable, or the answer would
    // be false whatever the listener does.
    return !document.querySelector("canvas")!.dispatchEvent(entry)
  })
  expect(isTaken).toBe(true)
})

test("footage is dropped in, put into the film, renamed while it plays, and all of it undone", async () => {
  await dropFiles("撮影 1.mp4", "撮影 2.mp4")
  await vi.waitFor(async () => expect(await names()).toEqual(["撮影 1.mp4", "撮影 2.mp4"]))
  await vi.waitFor(async () => expect(await toast()).toBe("Linked 2 files into the library."))

  await choose("撮影 2.mp4", "Insert at Playhead")
  await vi.waitFor(async () => expect(await source()).toContain(`src="footage/撮影 2.mp4"`))
  // Read after the insertion, so the undo further down is expected to take back the rename and
  // leave the clip in the film.
  const before = await source()
  await page.waitForFunction(() => __pelmorEditor.project()!.selection.nodes().length === 1)
  await choose("撮影 2.mp4", "Rename")
  await page.waitForSelector("[data-row] input:focus")
  // Only the part before the extension is replaced: `intro` typed over `撮影 2.mp4` gives
  // `intro.mp4`, which then sorts first.
  await page.keyboard.type("intro")
  await page.keyboard.press("Enter")
  await vi.waitFor(async () => expect(await names()).toEqual(["intro.mp4", "撮影 1.mp4"]))
  // The clip has to follow its file, and nothing else in the source may change. `replace` with a
  // string changes the first match only.
  expect(await source()).toBe(before.replace("撮影 2", "intro"))

  await page.keyboard.down("Control")
  await page.keyboard.press("z")
  await page.keyboard.up("Control")
  await vi.waitFor(async () => expect(await names()).toEqual(["撮影 1.mp4", "撮影 2.mp4"]))
  expect(await source()).toBe(before)
  // One undo has to bring back all three: the row, the path in the source and the file name on
  // disk.
  expect(await readdir(join(film, "assets/footage"))).toEqual(["撮影 1.mp4", "撮影 2.mp4"])
})

test("files are chosen and opened by keys, which then step through what was opened", async () => {
  // Paths come as `footage/撮影 1.mp4`; cutting 8 characters takes off `footage/`.
  const chosen = () =>
    page.evaluate(() =>
      __pelmorEditor
        .project()!
        .libraries.own.sel()
        .map((path) => path.slice(8)),
    )
  await page.focus("[aria-label=Files]")
  // Two steps right end on the second file, and Shift with the left arrow extends the choice back
  // to the first, so both are chosen.
  await pressKeys(page, "ArrowRight", "ArrowRight", "Shift+ArrowLeft")
  expect(await chosen()).toEqual(["撮影 1.mp4", "撮影 2.mp4"])
  await pressKeys(page, "ArrowRight", "ArrowDown")
  expect(await chosen()).toEqual(["撮影 2.mp4"])
  // The arrows belong to the list while it has the focus, so the playhead must not have moved.
  expect(await page.evaluate(() => __pelmorEditor.project()!.playhead.time())).toBe(0)
  await pressKeys(page, "Control+a")
  expect(await chosen()).toEqual(["撮影 1.mp4", "撮影 2.mp4"])
  await pressKeys(page, "ArrowLeft", "ArrowRight", "Enter")
  await page.waitForSelector('[aria-label="Source"]')
  // Opening a file gives up the focus of the list, so the next keys go to what was opened and not
  // to the rows.
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true)
})

test("a new bin takes the name that is typed right away, also in the middle of a search", async () => {
  await page.locator('[aria-label="Search the project"]').fill("撮影")
  await page.locator('[aria-label="New Bin"]').click()
  await page.waitForSelector("[data-row] input:focus")
  await page.keyboard.type("Kü")
  // Reloading the library halfway through the word must neither replace the input nor lose its
  // focus: `Kü` and `ste` have to end up as one name, even though `Küste` doesn't match the
  // search.
  await page.evaluate(() => __pelmorEditor.project()!.libraries.own.load())
  await page.keyboard.type("ste")
  await page.keyboard.press("Enter")
  await vi.waitFor(async () => expect(await names()).toEqual(["Küste", "撮影 1.mp4", "撮影 2.mp4"]))
  await vi.waitFor(async () => expect(await readFile(join(film, "assets.yml"), "utf8")).toContain("name: Küste"))
  await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
  await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
  await vi.waitFor(async () => expect(await names()).toEqual(["撮影 1.mp4", "撮影 2.mp4"]))
})

test("a name that is being typed stays whole while the file itself is saved anew", async () => {
  // The path stays the same while the id changes with the file's content, so a new id shows that
  // the library has noticed the save.
  const idOf = () => page.evaluate(() => __pelmorEditor.project()!.libraries.own.asset("footage/撮影 1.mp4")?.id)
  const before = await idOf()
  await choose("撮影 1.mp4", "Rename")
  await page.waitForSelector("[data-row] input:focus")
  await page.keyboard.type("in")
  await appendFile(join(card, "撮影 1.mp4"), "more")
  await vi.waitFor(async () => expect(await idOf()).not.toBe(before), 10_000)
  await page.keyboard.type("tro")
  await page.keyboard.press("Enter")
  await vi.waitFor(async () => expect(await names()).toEqual(["intro.mp4", "撮影 2.mp4"]))
})

test("a name that is begun while its file still gets another one is kept, wherever the file then stands", async () => {
  let answer!: () => void
  // The promise runs its callback at once, so `answer` is set before anything below can call it.
  renaming = new Promise((resolve) => (answer = resolve))
  await choose("intro.mp4", "Rename")
  await page.waitForSelector("[data-row] input:focus")
  await page.keyboard.type("撮影 9")
  await page.keyboard.press("Enter")
  // The row already reads `撮影 9.mp4` although the rename is still held up; the next line shows
  // that its path is still the old one.
  await choose("撮影 9.mp4", "Rename")
  await page.waitForSelector("[data-row='footage/intro.mp4'] input:focus")
  await page.keyboard.type("in")
  // Lets the first rename finish. The row moves to its new path, and the input has to move along
  // with its focus and the `in` typed so far. The promise stays resolved, so later renames aren't
  // delayed.
  answer()
  await page.waitForSelector("[data-row='footage/撮影 9.mp4'] input:focus")
  expect(await names()).toEqual(["撮影 2.mp4"])
  await page.keyboard.type("tro")
  await page.keyboard.press("Enter")
  await vi.waitFor(async () => expect(await readdir(join(film, "assets/footage"))).toContain("intro.mp4"))
  await vi.waitFor(async () => expect(await names()).toEqual(["intro.mp4", "撮影 2.mp4"]))
})

test.each(["Picture", "Timeline"])("files of the computer can be dropped on the film itself: %s", async (place) => {
  const before = await source()
  const target = await page.waitForSelector(`canvas[aria-label="${place}"], section[aria-label="${place}"]`)
  const { x, y, width, height } = (await target!.boundingBox())!
  await dropFilesAt({ x: x + width / 2, y: y + height / 2 }, "logo.png")
  // The pattern leaves room after `logo`, because the same picture is dropped once for each place
  // and its copy may get a different name.
  await vi.waitFor(async () => expect(await source()).toMatch(/<image src="images\/logo[^"]*\.png" start=/))
  await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
  await vi.waitFor(async () => expect(await source()).toBe(before))
})

test("takes that are dropped together follow one another on one track", async () => {
  const before = await source()
  const timeline = await page.waitForSelector(`section[aria-label="Timeline"]`)
  const { x, y, width, height } = (await timeline!.boundingBox())!
  const takes = [3, 4, 5, 6, 7, 8].map((take) => `撮影 ${take}.mp4`)
  for (const take of takes) await copyFile(join(card, "撮影 2.mp4"), join(card, take))
  await dropFilesAt({ x: x + width / 2, y: y + height / 2 }, ...takes)
  // Gives the track index of each dropped take, in order of start. The pattern leaves out the clip
  // of `撮影 2.mp4` that an earlier test inserted.
  const lanes = () =>
    page.evaluate(() => {
      const { video } = __pelmorEditor.project()!.timeline.view()!.tracks()
      const clips = video.flatMap(({ clips }, lane) =>
        clips.map(({ node, start, end }) => ({ node, start, end, lane })),
      )
      const takes = clips.filter(({ node, end, start }) => /[3-8].mp4/.test(`${node.props.src}`) && end - start < 3)
      return takes.sort((a, b) => a.start - b.start).map(({ lane }) => lane)
    })
  await vi.waitFor(async () => {
    // With six takes, lanes such as [1, 0, 0, 0, 0, 0] pass: five followers, all on one track.
    // While some takes are still to come the count is too low, and the check runs again.
    const [, ...followers] = await lanes()
    // What they were dropped on may have pushed the first one up.
    expect([followers.length, new Set(followers).size]).toEqual([takes.length - 1, 1])
  })
  await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
  await vi.waitFor(async () => expect(await source()).toBe(before))
})

test("files that are dropped on a bin go into it, and the list stays where it was scrolled to", async () => {
  // Thirty files, 10 to 39, make the list long enough to scroll.
  for (let take = 10; take < 40; take++) await copyFile(join(card, "撮影 2.mp4"), join(film, "assets", `${take}.mp4`))
  await page.evaluate(() =>
    __pelmorEditor.project()!.libraries.own.changeBins({ kind: "create", id: "day", name: "Day 1" }),
  )
  const bin = await page.waitForSelector('[data-row="bin:day"]')
  const { x, y, width, height } = (await bin!.boundingBox())!
  await dropFilesAt({ x: x + width / 2, y: y + height / 2 }, "logo.png")
  await page.waitForFunction(() =>
    __pelmorEditor
      .project()!
      .libraries.own.assets()
      .some(({ bin }) => bin === "day"),
  )

  // With a number it scrolls the list there; without one it only reads where the list stands.
  const scrollTo = (top?: number) =>
    page.$eval("[aria-label=Files]", (list, top) => (list.scrollTop = top ?? list.scrollTop), top)
  await vi.waitFor(async () => expect(await scrollTo(60)).toBe(60))
  await copyFile(join(card, "撮影 2.mp4"), join(film, "assets", "late.mp4"))
  // The position means something only once the library knows the new file, since that is what
  // changes the list.
  await page.waitForFunction(() => __pelmorEditor.project()!.libraries.own.asset("late.mp4"))
  expect(await scrollTo()).toBe(60)
})

test("a file that the workspace shares can't be deleted while a film plays it", async () => {
  await page.locator("[role=tab] ::-p-text(My workspace)").click()
  // The same point in the window now lies over the workspace's library, because its tab was chosen
  // first.
  await dropFiles("logo.png")
  await vi.waitFor(async () => expect(await names()).toEqual(["logo.png"]))
  await choose("logo.png", "Insert at Playhead")
  await vi.waitFor(async () => expect(await source()).toContain(`src="workspace:logo.png"`))
  await choose("logo.png", "Delete...")
  await vi.waitFor(async () => expect(await toast()).toMatch("workspace:logo.png is used by the project film,"))
})

test("a double click on captions that the film has goes to them, and adds no second ones", async () => {
  await writeFile(join(card, "words.srt"), "1\n00:00:01,000 --> 00:00:02,000\nThe sea\n")
  await dropFiles("words.srt")
  const captions = async () => (await source()).match(/words\.srt/g)?.length
  await row("words").click({ count: 2 })
  const isSelected = () => __pelmorEditor.project()!.selection.nodes()[0]?.tag === "captions"
  await page.waitForFunction(isSelected)
  // Without clearing the selection, the second wait would pass on what the first double click had
  // selected.
  await page.evaluate(() => __pelmorEditor.project()!.selection.set([]))
  await row("words").click({ count: 2 })
  await page.waitForFunction(isSelected)
  expect(await captions()).toBe(1)
})

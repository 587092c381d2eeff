/*
 * Tests the Export page against a real project folder, reading its summary while settings or the
 * source file change. One editor and one film serve all tests, and their order matters: the first
 * returns to the program view, the second opens the Export page again, and the third works on the
 * page left open.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { makeSampleFilm } from "../../test-view/sample-film"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

let editor: TestEditor
let page: Page
let film: string

beforeAll(async () => {
  editor = await startTestEditor()
  film = join(editor.home, "Film")
  await makeSampleFilm(film)
  page = await editor.open((await editor.projects.open(film)).id)
})
afterAll(() => editor?.close())

const button = (name: string) => page.locator(`::-p-aria([name="${name}"])`)
const openExportPage = () => page.locator('[role="tab"][data-tip="Export the open scene"]').click()
/**
 * Terms and values run together without a space in this text, hence "Audio48000 Hz" in the
 * patterns below.
 */
const summary = () => page.$eval("dl", ({ textContent }) => textContent)

test("the Export page keeps what is chosen with the project, and takes no edits that nobody sees", async () => {
  const source = await readFile(join(film, "index.tsx"), "utf8")
  // With a sound selected, Delete and m would have something to act on if the keys got through.
  // The source is compared at the end.
  await page.evaluate(() => __pelmorEditor.project()!.selection.select("index.tsx:music"))
  await openExportPage()
  await vi.waitFor(async () => expect(await summary()).toContain("1920x1080 · 25 fps · H.264"))
  await pressKeys(page, "Delete", "m", "Control+a")
  expect(await page.evaluate(() => String(getSelection()))).toBe("")

  await page.click("[aria-label=Settings] [aria-haspopup]")
  await button("Audio only, WAV").click()
  await vi.waitFor(async () => expect(await summary()).toContain("About 3.5 MB"))
  const file = await page.$eval('[aria-label="File name / location"]', (input) => (input as HTMLInputElement).value)
  expect(file).toMatch(/Film-Main\.wav$/)
  // The choice is saved a little later, so the file is read again until it shows up.
  await vi.waitFor(async () => {
    const { pelmor } = JSON.parse(await readFile(join(film, "package.json"), "utf8"))
    expect(pelmor?.export.main).toMatchObject({ format: "wav", video: { enabled: false } })
  })

  await page.keyboard.press("Escape")
  await page.waitForSelector('[aria-label="Program"]', { visible: true })
  expect(await readFile(join(film, "index.tsx"), "utf8")).toBe(source)
})

test("a film whose sounds all lie in groups is not called silent", async () => {
  await openExportPage()
  // The film is rewritten while the page is open, so the summary has to follow the file by itself.
  await writeFile(join(film, "index.tsx"), withDrums())
  await vi.waitFor(async () => expect(await summary()).toMatch(/Audio48000 Hz.*Entire scene · 0:03/))
  await writeFile(join(film, "index.tsx"), withDrums("muted"))
  await vi.waitFor(async () => expect(await summary()).toContain("None (the scene is silent)"))
})

/**
 * Declared below its first use, which works because test bodies run after the whole module is
 * evaluated. The props go into the audio tag as they are.
 */
const withDrums = (props = "") => `export default () => (
  <stage>
    <scene id="main" name="Main" width={1920} height={1080} active>
      <group id="drums" end={3}>
        <audio id="drum" src="waves.wav" ${props} />
      </group>
    </scene>
  </stage>
)
`

test("nothing can be chosen anew for an export that is just starting", async () => {
  await writeFile(join(film, "index.tsx"), withDrums())
  await vi.waitFor(async () => expect(await summary()).toMatch(/Audio48000 Hz/))
  await page.evaluate(() => {
    const { main } = __pelmorEditor.project()!
    // A promise that never settles holds the export at its start, so the click on the menu surely
    // falls in that state. It is not put back afterwards.
    main.invoke = () => new Promise(() => {})
  })
  await page.click("[aria-label=Settings] footer button")
  await page.click("[aria-label=Settings] [aria-haspopup]")
  // Waits for the label first, so that a missing menu is judged in the starting state.
  await page.waitForFunction(() => document.querySelector("[aria-label=Settings] footer")!.textContent === "Starting…")
  expect(await page.$("[role=menu]")).toBeNull()
})

/*
 * Drives the whole editor in a real page, with nothing but keys, and checks the edits by reading
 * the film's source file back from disk. The setup writes a small project, makes its recordings
 * with ffmpeg and waits until the library has them; the editor, the page and the file path are
 * then shared by all the helpers. Each round of the test opens a recording, marks a range and
 * inserts it, and the undo steps tell when an edit has arrived. The expected lines are computed
 * from the same numbers that decide which keys are pressed.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { ffmpeg } from "../../../../main/media/ffmpeg"
import { startTestEditor, type TestEditor } from "../../window/test-editor"

const HEAD = `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fps={25}>`
const FOOT = `    </scene>
    <scene id="intro" name="Intro" width={1280} height={720} fps={25} x={1400} fill="navy">
      <rect id="bar" end={3} width={100} height={100} fill="red" />
      <video id="talk" src="take1.mp4" start={1} end={5} sourceIn={2} />
      <captions id="words" src="words.srt" follow="talk" />
    </scene>
  </stage>
)
`

let editor: TestEditor
let page: Page
let file: string

beforeAll(async () => {
  editor = await startTestEditor()
  const folder = join(editor.home, "film")
  file = join(folder, "index.tsx")
  await mkdir(join(folder, "assets"), { recursive: true })
  await writeFile(join(folder, "package.json"), `{ "name": "film", "main": "index.tsx" }`)
  await writeFile(file, `${HEAD}\n      <text id="first" end={1}>First</text>\n${FOOT}`)
  await writeFile(join(folder, "assets/words.srt"), "1\n00:00:02,000 --> 00:00:04,000\nHello\n")
  const take = join(folder, "assets/take1.mp4")
  const sound = ["-f", "lavfi", "-i", "sine=d=20"]
  // Twenty seconds are enough for the cut that reaches furthest, from 11 to 16 s. The other four
  // recordings are stream copies, so only this one is encoded.
  await ffmpeg(["-f", "lavfi", "-i", "testsrc2=s=64x36:r=25:d=20", ...sound, "-pix_fmt", "yuv420p", "-shortest", take])
  for (const n of [2, 3, 4, 5]) await ffmpeg(["-i", take, "-c", "copy", join(folder, `assets/take${n}.mp4`)])
  const project = await editor.projects.open(folder)
  page = await editor.open(project.id)
  // Five recordings and the captions make six. Before that, a search for a recording could come up
  // empty.
  await page.waitForFunction(() => __pelmorEditor.project()!.library.assets().length === 6)
})
afterAll(() => editor.close())

const press = async (...presses: string[]) => {
  for (const keys of presses) {
    // All but the last key are held down, so "Shift+ArrowRight" presses ArrowRight under Shift.
    // The plus sign itself can't be pressed this way.
    const held = keys.split("+")
    const last = held.pop()!
    for (const key of held) await page.keyboard.down(key as "Control")
    await page.keyboard.press(last as "z")
    for (const key of held) await page.keyboard.up(key as "Control")
  }
}

/** The elements of the scene that is worked on, one a line. Ids that edits gave are left out. */
async function clips(): Promise<string[]> {
  const source = await readFile(file, "utf8")
  // The search ends in ">", which only the tag of `main` has right after its fps; `intro` has more
  // attributes there. The 9 is the length of the searched text.
  const scene = source.slice(source.indexOf("fps={25}>") + 9, source.indexOf("</scene>"))
  return scene
    .trim()
    .split("\n")
    .map((line) => line.trim().replace(/ id="[a-z0-9]{6}"/, ""))
}

const steps = () => page.evaluate(() => __pelmorEditor.project()!.undoState().steps)
const time = () => page.evaluate(() => __pelmorEditor.project()!.time())
const said = () => page.$eval("[data-toast]", (toast) => toast.textContent)

async function open(name: string): Promise<void> {
  await press("Control+k")
  await page.keyboard.type(name)
  await press("Enter")
  await page.waitForSelector(`[aria-label="Source"] ::-p-text(${name})`)
  // The name can show before the length is known, and marks need a length.
  await page.waitForFunction(() => {
    const bar = document.querySelector('[aria-label="Source playhead"]')
    return Number(bar?.getAttribute("aria-valuemax")) > 0
  })
}

const written = async (expected: readonly unknown[]) => vi.waitFor(async () => expect(await clips()).toEqual(expected))

test("a minute of film is cut out of five recordings with the keyboard alone, one step for each edit", async () => {
  const first = await clips()
  const takes = Array.from({ length: 12 }, (_, i) => ({ take: `take${(i % 5) + 1}.mp4`, from: i }))
  // One press goes one second, as the expected `sourceIn` values show.
  const seconds = (count: number) => Array.from({ length: count }, () => "Shift+ArrowRight")
  for (const { take, from } of takes) {
    await open(take)
    // The frame at the Out belongs to the cut. After five seconds the playhead is one frame too
    // far, so ArrowLeft steps back and the clip lasts exactly 5 s.
    await press("Home", ...seconds(from), "i", ...seconds(5), "ArrowLeft", "o", ",")
    await vi.waitFor(async () => expect(await steps()).toHaveLength(from + 1))
  }
  const cut = takes.map(({ take, from }) => {
    const sourceIn = from > 0 ? ` sourceIn={${from}}` : ""
    // Round 3, for example, gives take4.mp4 from 15 to 20 with `sourceIn={3}`. The first round
    // starts at 0, which isn't written.
    return `<video src="${take}" start={${5 * from}} end={${5 * from + 5}}${sourceIn} width={1280} height={720} />`
  })
  // Twelve inserts of 5 s push the text from 0 to 60.
  await written(['<text id="first" end={61} start={60}>First</text>', ...cut])

  // From edit to edit, though the new clip is selected.
  await vi.waitFor(async () => expect(await time()).toBeCloseTo(60))
  // From 60 the keys lead to 55, 50, 45 and back to 50.
  await press("ArrowUp", "ArrowUp", "ArrowUp", "ArrowDown")
  expect(await time()).toBeCloseTo(50)
  await press("Home", "i", ...seconds(2), "ArrowLeft", "o", ".")
  await vi.waitFor(async () => expect((await steps()).at(-1)).toBe("Overwrite take2.mp4"))
  // The clip at 50 was the eleventh, take1 from 10 s on. Two seconds of it are covered, so its
  // start and its `sourceIn` both move by 2.
  const last = '<video src="take1.mp4" start={52} end={55} sourceIn={12} width={1280} height={720} />'
  const over = '<video src="take2.mp4" start={50} end={52} width={1280} height={720} />'
  await written(expect.arrayContaining([last, over]))

  // Thirteen undos take back twelve inserts and one overwrite. Each is waited for before the next.
  for (let left = 12; left >= 0; left--) {
    await press("Control+z")
    await vi.waitFor(async () => expect(await steps()).toHaveLength(left))
  }
  await written(first)
})

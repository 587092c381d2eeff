/*
 * Checks the script panel twice over: first the plain functions for labels, times, left-behind
 * cuts and file heads, on small made-up values, then the panel itself in a browser page, with its
 * text compared to the script file on disk. The browser tests share one view, one page and one
 * file, set up before them. They have to run in order, as each goes on with the text that the last
 * one left.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { installSmallModels } from "../../../../main/models/small-models"
import type { OpenView } from "../../../test-view/open-on-film"
import { openView } from "../../../test-view/open-view"
import { leftCuts, unfitted } from "./cut-to-beats"
import { type BeatView, beatAt, clock, movedNote, placement, sceneTimeOf, voiceAction } from "./narration-time"
import { joinScript, splitScript } from "./script-file"

/**
 * Only state, start and end are filled in; the cast hides that the other fields are missing, so a
 * function that reads more of a beat needs more here.
 */
const beat = (state: BeatView["state"], start?: number, end?: number) => ({ state, start, end }) as BeatView
const voice = { id: "kokoro:af_heart", label: "Kokoro · Heart" }

// Each row holds the script, the run in progress, and the label and state that the button should
// get. A run counts finished beats, so `done: 1` of 3 reads "Voicing 2 of 3...", and a total of 0
// gives no count yet. With every beat voiced, a stale script still offers an update.
test.each([
  [{ beats: [beat("new"), beat("new")], stale: true }, null, "Voice Script", true],
  [{ beats: [beat("voiced"), beat("changed")], stale: true }, null, "Voice 1 Beat", true],
  [{ beats: [beat("voiced")], stale: true }, null, "Update Narration", true],
  [{ beats: [beat("voiced")], stale: false }, null, "Narration Up to Date", false],
  [{ beats: [beat("new")], stale: true, voice: { error: "No key" } }, null, "Voice Script", false],
  [{ beats: [beat("new")], stale: true }, { done: 1, total: 3 }, "Voicing 2 of 3...", false],
  [{ beats: [beat("new")], stale: true }, { done: 0, total: 0 }, "Voicing...", false],
])("%j with %j offers %s", (script, run, label, isEnabled) => {
  // The row is spread last, so a row with its own `voice`, such as the one with an error, replaces
  // the working voice.
  expect(voiceAction({ voice, ...script }, run)).toEqual({ label, isEnabled })
})

test("a trimmed clip that plays at double speed has its beats where they are heard", () => {
  // The clip starts at 10 s in the scene and 2 s into the sound, at rate 2, so second 6 of the
  // sound is heard at 10 + (6 - 2) / 2 = 12.
  const clip = placement({ sourceIn: "2s", playbackRate: 2 }, 10)
  const beats = [beat("voiced", 2, 4), beat("voiced", 4.6, 6.6)]
  expect([clip, sceneTimeOf(clip, 6)]).toEqual([{ start: 10, rate: 2, sourceIn: 2 }, 12])
  // The three times fall on 3, 4.2 and 5 s of the sound: in the first beat, in the pause between 4
  // and 4.6, and in the second beat. The pause has no beat, hence -1.
  expect([10.5, 11.1, 11.5].map((time) => beats.indexOf(beatAt(beats, clip, time)!))).toEqual([0, -1, 1])
})

test("what the panel says of time", () => {
  expect([42.4, 84].map(clock)).toEqual(["42s", "1:24"])
  // Beats are counted from 0 here and from 1 in the sentence. Two cuts at the same beat count as
  // one, 1 and 1.02 s are the same move at one decimal, and moves that differ get no number.
  const moved = (...by: [beat: number, by: number][]) => movedNote(by.map(([beat, by]) => ({ beat, by })))
  expect([moved(), moved([2, -1], [2, -1]), moved([1, 1], [2, 1.02]), moved([0, 2], [1, 1])]).toEqual([
    null,
    "Beat 3 now starts 1.0 s earlier.",
    "Beats from 2 on now start 1.0 s later.",
    "Beats from 1 on now start at new times.",
  ])
})

test("cuts that beats have left behind are known until they fit again", () => {
  // Beat 2 began at 11.2 - 3.2 = 8 s, so the cut at 7.8 was made for it and now belongs at 11. The
  // cuts at 0 and 4 go with beats that did not move, and the one at 9 is too far from an old start
  // to count.
  const cuts = [0, 4, 7.8, 9, 12]
  const beats = [
    { index: 0, start: 0, moved: 0 },
    { index: 1, start: 4, moved: 0 },
    { index: 2, start: 11.2, moved: 3.2 },
  ]
  const left = leftCuts(cuts, beats)
  expect(left).toEqual([{ beat: 2, time: 7.8, by: 3.2 }])
  // Nothing is fitted while the cuts are the same; the second list has a cut at 11 instead of 7.8,
  // and the entry goes.
  expect([unfitted(left, cuts), unfitted(left, [0, 4, 11, 12.2])]).toEqual([left, []])

  // Read once more before anybody has fitted the cut: a beat before it is new, and the sentence is shorter again.
  const [again] = leftCuts(cuts, [{ index: 3, start: 9.2, moved: -2 }], left)
  // What was still owed is added to the new move: 3.2 - 2 = 1.2 s. The beat has number 3 now,
  // since a new one stands before it. Rounding keeps floating-point remainders out of the
  // comparison.
  expect([again!.beat, again!.time, again!.by.toFixed(1)]).toEqual([3, 7.8, "1.2"])
  // A move of -3.2 cancels the 3.2 s that were owed, so the old cut fits again and nothing is
  // left.
  expect(leftCuts(cuts, [{ index: 2, start: 8, moved: -3.2 }], left)).toEqual([])
})

test("a file is split before its body and joined again", () => {
  // Line ends come out as plain newlines. Joining puts one newline between head and body, and none
  // when the head is empty, so a script without a head stays as it was.
  const { head, body } = splitScript("---\r\ntarget: 3\r\n---\r\n\r\n# One", 3)
  expect([head, body, joinScript(head, body), joinScript("", "Hi.\n")]).toEqual([
    "---\ntarget: 3\n---",
    "\n# One",
    "---\ntarget: 3\n---\n\n# One",
    "Hi.\n",
  ])
})

let view: OpenView
let page: Page
let file: string

beforeAll(async () => {
  view = await openView("script")
  page = view.page
  await installSmallModels(join(process.env.HOME!, "models"))
  file = join(process.env.HOME!, "The long shore", "script.md")
}, 120_000)
// `view` is still undefined if opening it failed, and closing must not hide that error behind
// another.
afterAll(() => view?.close())

/**
 * A locator waits until the button is there and can be pressed, so a test may ask for a label that
 * is about to appear.
 */
const button = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`)
const onDisk = (text: string) => vi.waitFor(async () => expect(await readFile(file, "utf8")).toBe(text))
/**
 * Lines are joined with "|", so a text that ends in a line break ends in "|" here.
 */
const shown = () => page.$$eval(".cm-line", (lines) => lines.map(({ textContent }) => textContent).join("|"))
const shows = (text: string) => vi.waitFor(async () => expect(await shown()).toBe(text))
/**
 * Counts beats, not lines: only the first line of a beat has a tip. The gutter's hidden spacer has
 * one as well and is left out by its style.
 */
const marks = () =>
  page.$$eval(".cm-beats .cm-gutterElement:not([style*=hidden]) .cm-beat[data-tip]", (all) =>
    all.map((mark) => (mark as HTMLElement).dataset.state),
  )
const notice = () => page.$eval("[popover][role=status], [popover][role=alert]", ({ textContent }) => textContent)
/**
 * The click only gives the editor the focus, with the cursor wherever it landed; Control+End then
 * takes it to the end of the text.
 */
const typeAtEnd = async (text: string) => {
  await page.click(".cm-content")
  await page.keyboard.down("Control")
  await page.keyboard.press("End")
  await page.keyboard.up("Control")
  await page.keyboard.type(text)
}
/**
 * The label is a check in itself: "Voice 1 Beat" is found only if exactly one beat has to be read.
 */
const voiced = async (label: string) => {
  await button(label).click()
  await page.waitForSelector('::-p-aria([name="Narration Up to Date"])', { timeout: 60_000 })
}

test("six beats are written, read and placed, and one that changes is read alone", async () => {
  await button("Start a Script").click()
  await page.waitForSelector(".cm-focused")
  // The third beat has a note above its words, in the same paragraph, so seven lines of text still
  // make six beats.
  const beats = ["Hello world.", "Two.", "> a note\nThree (here).", "Four.", "Five.", "Six."]
  await page.keyboard.type(beats.join("\n\n"))
  await onDisk(beats.join("\n\n"))
  await vi.waitFor(async () => expect(await marks()).toEqual(Array(6).fill("new")))
  await voiced("Voice Script")
  await vi.waitFor(async () => expect(await marks()).toEqual(Array(6).fill("voiced")))
  expect(await notice()).toMatch(/^Voiced 6 beats: .* in all\. It plays in .* from the start\. Check how it says/)

  await typeAtEnd(" And more.")
  await vi.waitFor(async () => expect((await marks()).at(-1)).toBe("changed"))
  await voiced("Voice 1 Beat")
  expect(await notice()).toMatch(/^Voiced 1 beat: /)

  // A title that was cut to the fifth beat stays behind when the first one gets longer, until someone moves it.
  const startOf5 = async () => {
    // `join` takes ".." as a step up from the file's name, which leads to the project's folder.
    const { beats } = JSON.parse(await readFile(join(file, "../assets/voiceover/narration.json"), "utf8"))
    return beats[4].start as number
  }
  const seconds = () => page.$eval("aside", ({ dataset }) => dataset.seconds)
  const cutAt = async (start: number) => {
    // The old length has to be read before the film is written. Its change is the sign that the
    // new film is loaded, so a cut that leaves the length as it was would wait in vain.
    const before = await seconds()
    await writeFile(join(file, "../index.tsx"), narratedFilm(start))
    await vi.waitFor(async () => expect(await seconds()).not.toBe(before), 10_000)
  }
  await cutAt(await startOf5())
  await writeFile(
    file,
    (await readFile(file, "utf8")).replace("Hello world.", "Hello world, and all who are in it today."),
  )
  await voiced("Voice 1 Beat")
  await page.waitForSelector("[role=status] ::-p-text(Ask Agent)")
  const note = () => page.$$eval("aside [role=status] p", (all) => all.map(({ textContent }) => textContent))
  expect(await note()).toEqual([expect.stringMatching(/^Beat 5 now starts \d\.\d s later\.$/)])
  // The title moves to where the fifth beat begins now, and with that the note goes away by
  // itself.
  await cutAt(await startOf5())
  await vi.waitFor(async () => expect(await note()).toEqual([]), 5000)

  // The narration outgrows the film.
  await typeAtEnd(` ${"And on it goes, as long as the picture does, and longer. ".repeat(4).trim()}`)
  // The added sentences begin with a space, not a blank line, and so belong to the last beat;
  // again one beat is read.
  await voiced("Voice 1 Beat")
  const end = /^The last \d+\.\d s of the narration have no picture\.$/
  await vi.waitFor(async () => expect(await note()).toEqual([expect.stringMatching(end)]), 5000)
  await button("Keep the Cut").click()
  await vi.waitFor(async () => expect(await note()).toEqual([]))
}, 120_000)

/**
 * The narration starts at 0 and plays at its own speed, so a beat's start in the narration file
 * can be used as a time in the scene.
 */
const narratedFilm = (start: number) => `export default () => (
  <stage>
    <scene id="main" width={640} height={360}>
      <audio src="voiceover/narration.wav" start={0} />
      <text start={${start}} duration={5}>Five</text>
    </scene>
  </stage>
)
`

test("somebody else's words show at once, and never cost one's own", async () => {
  // The file has Windows line ends, and they must still be there after one's own words are saved.
  await writeFile(file, "Theirs.\r\n")
  await shows("Theirs.|")
  await typeAtEnd("Mine.")
  await onDisk("Theirs.\r\nMine.")

  await typeAtEnd(" And")
  // This has to reach the disk before the panel saves " And". Both sides have then changed, and
  // neither text may replace the other until somebody chooses.
  await writeFile(file, "Theirs again.")
  await page.waitForSelector("[role=alert] footer")
  expect([await readFile(file, "utf8"), await shown()]).toEqual(["Theirs again.", "Theirs.|Mine. And"])

  // The window crashes, and opens again.
  await page.reload()
  await page.waitForSelector("[role=alert] footer")
  await shows("Theirs.|Mine. And")
  await button("Overwrite").click()
  await onDisk("Theirs.\r\nMine. And")
})

test("words that were typed a moment before the window went are saved when it is back", async () => {
  // The page is reloaded without waiting for a save, so the words must outlast the page in some
  // other place than the file.
  await typeAtEnd(" last")
  await page.reload()
  await onDisk("Theirs.\r\nMine. And last")
})

test("words that can't be saved are saved once the file is mended, and their failure is told once", async () => {
  // The list in the head is never closed, so the head can't be read, though the words below it
  // still show.
  await writeFile(file, "---\ntarget: [\n---\nTheirs.")
  await shows("Theirs.")
  await typeAtEnd(" Mine.")
  await page.waitForSelector("[popover][role=alert]")
  await writeFile(file, "---\ntarget: 5\n---\nTheirs.")
  // The save succeeds without another key press, and keeps the head that was written in the
  // meantime.
  await onDisk("---\ntarget: 5\n---\nTheirs. Mine.")
})

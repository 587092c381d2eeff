/*
 * Runs the editing commands by key in a real editor window and compares the source on disk with
 * what each should write. `at` sets the playhead and the selection, `press` sends the keys,
 * `written` lists the lines that are new, and `caughtUp` waits until the window has taken in the
 * edits. All tests share one project, and each undoes what it wrote until the file equals `source`
 * again. The next test relies on that.
 */
import { readFile } from "node:fs/promises"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

/**
 * The times are chosen for the cases below: a, b and c touch each other, a gap lies between 6 and
 * 7, and music meets more at 6. Clip e keeps two separate seconds, so its parts play from 9 to 10
 * and from 10 to 11. Both media files are longer than what is used of them, which leaves material
 * for trims.
 */
const CLIPS = `
<video id="a" src="cam.mp4" end={2} />
<video id="b" src="cam.mp4" start={2} end={4} sourceIn={1} />
<video id="c" src="cam.mp4" start={4} end={6} sourceIn={2} />
<video id="d" src="cam.mp4" start={7} end={9} sourceIn={3} />
<video id="e" src="cam.mp4" start={9} keep={[[0, 1], [2, 3]]} />
<text id="first" start={1} end={3} x={100}>First</text>
<text id="late" start={5} end={8} x={100}>Late</text>
<rect id="bar" start={9} end={11} width={200} height={100} />
<audio id="music" src="tone.wav" end={6} />
<audio id="more" src="tone.wav" start={6} end={11} sourceIn={6} />`.trim()

let editor: TestEditor
let page: Page
let file: string
/**
 * The film exactly as written at the start, the measure for every undo.
 */
let source: string

beforeAll(async () => {
  editor = await startTestEditor()
  // Six spaces are the depth of a child of the scene, so that an edit which keeps the indentation
  // leaves the other lines identical.
  const lines = CLIPS.split("\n").map((line) => `      ${line}\n`)
  source = `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fps={25}>
${lines.join("")}    </scene>
  </stage>
)
`
  const picture = ["-f", "lavfi", "-i", "testsrc2=s=64x36:r=25:d=10", "-f", "lavfi", "-i", "sine=d=10"]
  ;({ page, file } = await editor.openFilm(source, {
    "cam.mp4": [...picture, "-pix_fmt", "yuv420p", "-shortest"],
    "tone.wav": ["-f", "lavfi", "-i", "sine=d=20"],
  }))
  // There are only two audio elements, so more than three clips on one lane means that the sound
  // of the videos has been found and laid out as well. Commands on sound would otherwise come too
  // early.
  await page.waitForFunction(() =>
    __pelmorEditor
      .project()
      ?.timeline.audioLanes()
      .some(({ clips }) => clips.length > 3),
  )
})
afterAll(() => editor.close())

const press = (keys: string) => pressKeys(page, keys)

const read = () => readFile(file, "utf8")

/** What the source says and didn't before, one element a line. Ids that edits gave are counted. */
async function written(): Promise<string[]> {
  // Lines that only vanished don't show up here, which is why deleting a clip expects an empty
  // list.
  const known = new Set(source.split("\n"))
  const lines = (await read()).split("\n").filter((line) => !known.has(line))
  // Ids are numbered by their first appearance in the file: the first new one becomes new1, the
  // next new2. No id in `CLIPS` has six characters, so none is mistaken for a new one.
  const ids = [...new Set(lines.flatMap((line) => / id="([a-z0-9]{6})"/.exec(line)?.[1] ?? []))]
  return lines.map((line) => line.trim().replace(/(?<= id=")[a-z0-9]{6}(?=")/, (id) => `new${ids.indexOf(id) + 1}`))
}

const caughtUp = () => page.evaluate(() => __pelmorEditor.project()!.edits.caughtUp())

/** Goes to a time with nothing in hand but these elements. */
async function at(time: number, ids: readonly string[]): Promise<void> {
  // Lets go of what an earlier test may have left open or picked, before the new selection is set.
  await press("Escape")
  await page.evaluate(
    (time, ids) => {
      // Selection and time are set directly, so a test depends on no click. An id such as `e~1`
      // names the second part of a cut clip.
      const project = __pelmorEditor.project()!
      project.selection.set(ids.map((id) => `index.tsx:${id}`))
      project.playback.setTime(time)
    },
    time,
    ids,
  )
}

/** Keys that write nothing. */
const SILENT = new Set(["Control+c", "Shift+T"])

// Columns: name, playhead, selection, keys, new lines. Splitting b at 3 lets the second half begin
// at 1 + (3 - 2) = 2 in its file. The cut at 10.4 falls 0.4 into the second part of e, so at 2.4.
// Copies start with the earliest at the playhead: first goes from 1 to 8, and b, a second later,
// to 9. Bringing the edit at 4 to 2.6 gives c 1.4 seconds more in front, so `sourceIn` becomes
// 0.6. One frame is 1 / 25 = 0.04 seconds, hence 5.96.
test.each<[string, number, string[], string[], string[]]>([
  [
    "a clip is split",
    3,
    ["b"],
    ["Control+b"],
    [
      '<video id="b" src="cam.mp4" start={2} end={3} sourceIn={1} />',
      '<video id="new1" src="cam.mp4" start={3} end={4} sourceIn={2} />',
    ],
  ],
  [
    "a part of a cut clip is split",
    10.4,
    ["e~1"],
    ["Control+b"],
    ['<video id="e" src="cam.mp4" start={9} keep={[[0, 1], [2, 2.4], [2.4, 3]]} />'],
  ],
  [
    "a clip goes with its time",
    0,
    ["b"],
    ["Alt+Backspace"],
    [
      '<video id="c" src="cam.mp4" start={2} end={4} sourceIn={2} />',
      '<video id="d" src="cam.mp4" start={5} end={7} sourceIn={3} />',
      '<video id="e" src="cam.mp4" start={7} keep={[[0, 1], [2, 3]]} />',
    ],
  ],
  ["a clip goes", 0, ["b"], ["Delete"], []],
  [
    "clips are doubled",
    0,
    ["a", "first"],
    ["Control+d"],
    ['<video id="new1" src="cam.mp4" end={2} />', '<text id="new2" start={1} end={3} x={100}>First</text>'],
  ],
  [
    "clips are grouped",
    0,
    ["first", "late"],
    ["Control+g"],
    [
      '<group name="Group" id="new1">',
      '<text id="first" start={1} end={3} x={100}>First</text>',
      '<text id="late" start={5} end={8} x={100}>Late</text>',
      "</group>",
    ],
  ],
  ["what is grouped is ungrouped", 0, ["first", "late"], ["Control+g", "Control+Shift+G"], []],
  [
    "a video leaves its sound",
    0,
    ["b"],
    ["Control+l"],
    [
      '<video id="b" src="cam.mp4" start={2} end={4} sourceIn={1} muted />',
      '<audio src="cam.mp4" start={2} end={4} sourceIn={1} id="new1" />',
    ],
  ],
  ["what is unlinked is linked", 0, ["b"], ["Control+l", "Control+l"], []],
  [
    "copies keep their distance",
    8,
    ["b", "first"],
    ["Control+c", "Control+v"],
    [
      '<video id="new1" src="cam.mp4" start={9} end={11} sourceIn={1} />',
      '<text id="new2" start={8} end={10} x={100}>First</text>',
    ],
  ],
  [
    "a clip is hidden",
    0,
    ["first"],
    ["Control+Shift+H"],
    ['<text id="first" start={1} end={3} x={100} hidden>First</text>'],
  ],
  [
    "two sounds fade into each other",
    2.2,
    [],
    ["Control+Shift+D"],
    [
      '<video id="a" src="cam.mp4" end={2}>',
      '<animation type="gain" duration={0.52} phase="out" id="new1" />',
      "</video>",
      '<video id="b" src="cam.mp4" start={2} end={4} sourceIn={1}>',
      '<animation type="gain" duration={0.52} id="new2" />',
      "</video>",
    ],
  ],
  [
    "the next edit comes to the playhead",
    2.6,
    [],
    ["Shift+W"],
    [
      '<video id="b" src="cam.mp4" start={2} end={2.6} sourceIn={1} />',
      '<video id="c" src="cam.mp4" start={2.6} end={6} sourceIn={0.6} />',
      '<text id="first" start={1} end={2.6} x={100}>First</text>',
      '<audio id="music" src="tone.wav" end={2.6} />',
      '<audio id="more" src="tone.wav" start={2.6} end={11} sourceIn={2.6} />',
    ],
  ],
  [
    "edits that are picked are trimmed by frames",
    5.9,
    [],
    ["Shift+T", "Alt+ArrowLeft"],
    [
      '<video id="c" src="cam.mp4" start={4} end={5.96} sourceIn={2} />',
      '<text id="late" start={4.96} end={8} x={100}>Late</text>',
      '<audio id="music" src="tone.wav" end={5.96} />',
      '<audio id="more" src="tone.wav" start={5.96} end={11} sourceIn={5.96} />',
    ],
  ],
  ["a moment is marked", 3, [], ["m"], ['<marker time={3} id="new1" />']],
])("%s by key, and undone to the first byte", async (_name, time, selected, keys, changed) => {
  // The undo of the row before may still be on its way into the window.
  await caughtUp()
  await at(time, selected)
  for (const key of keys) {
    // Read anew for each key, so that the wait below sees the effect of this key and not of an
    // earlier one.
    const before = await read()
    await press(key)
    if (SILENT.has(key)) continue
    await vi.waitFor(async () => expect(await read()).not.toBe(before))
    // A second key such as Control+Shift+G acts on what the first one made, so the window must
    // know of it.
    await caughtUp()
  }
  expect(await written()).toEqual(changed)
  // One undo for each key that wrote something, however many lines it changed. Copy and paste
  // together need just one.
  for (const key of keys) if (!SILENT.has(key)) await press("Control+z")
  await vi.waitFor(async () => expect(await read()).toBe(source))
})

test("an arrow key moves what is selected after a press on the picture, and steps by frames after one elsewhere", async () => {
  await caughtUp()
  await at(1, [])
  // The bounds are missing until the text has been drawn, so this waits for them. They say where
  // to click.
  const text = await page.waitForFunction(() => __pelmorEditor.project()!.canvas()?.bounds("index.tsx:first"))
  const { x, y, w, h } = (await text.jsonValue())!
  const picture = await page.waitForSelector('[aria-label="Picture"]')
  // The middle of the text, counted from the corner of the picture. The press selects the text and
  // makes the picture the place that the arrow keys belong to.
  await picture!.click({ offset: { x: x + w / 2, y: y + h / 2 } })
  // With Shift the step is ten: x goes from 100 to 110.
  await press("Shift+ArrowRight")
  await vi.waitFor(async () =>
    expect(await written()).toEqual(['<text id="first" start={1} end={3} x={110}>First</text>']),
  )
  await press("Control+z")
  await vi.waitFor(async () => expect(await read()).toBe(source))
  // Pressing this button takes the arrow keys away from the picture. The mark that it sets is
  // undone at once, as only the press matters.
  await (await page.waitForSelector("::-p-aria(Mark In)"))!.click()
  await press("Control+z")
  await press("ArrowRight")
  // One frame from 1 at 25 frames a second is 1.04.
  await page.waitForFunction(() => __pelmorEditor.project()!.playhead.time() === 1.04)
  // The text is still selected, so the place pressed last decided what the arrow did, not the
  // selection.
  expect(await page.evaluate(() => __pelmorEditor.project()!.selection.sources())).toEqual(["index.tsx:first"])
  await vi.waitFor(async () => expect(await read()).toBe(source))
})

test("clips keep their tracks while others go before them", async () => {
  const lanes = () =>
    page.evaluate(() => {
      const { video, audio } = __pelmorEditor.project()!.timeline.view()!.tracks().lanes
      // Each clip becomes one string with its video and audio lane. A lane that doesn't exist
      // reads as undefined and compares equal before and after.
      return ["c", "d", "late"].map((id) => `${id} ${video[`index.tsx:${id}`]} ${audio[`index.tsx:${id}`]}`)
    })
  await caughtUp()
  const before = await lanes()
  await at(0, ["b"])
  await press("Alt+Backspace")
  // The three lines are c, d and e, which move up by the two seconds of b.
  await vi.waitFor(async () => expect(await written()).toHaveLength(3))
  await caughtUp()
  expect(await lanes()).toEqual(before)
  await press("Control+z")
  await vi.waitFor(async () => expect(await read()).toBe(source))
})

test.each([
  ["nothing", [], ["Group", "Ungroup", "Hide", "Bring to Front", "Send to Back"]],
  ["a scene", ["main"], ["Group", "Ungroup", "Hide", "Bring to Front", "Send to Back"]],
  ["a clip", ["first"], ["Ungroup"]],
])("the Clip menu is grey where it can do nothing with %s", async (_name, selected, grey) => {
  await caughtUp()
  await at(0, selected)
  await page.click("::-p-aria(Clip[role='menuitem'])")
  await page.waitForSelector("[role=menu]")
  const rows = await page.$$eval("[role=menu] [aria-disabled=true]", (rows) => rows.map((row) => row.textContent!))
  await press("Escape")
  // The titles are matched at the start of a row, so other rows drop out and anything after the
  // title is ignored. The order must still be that of the menu.
  const ofSelection = /^(Group|Ungroup|Hide|Bring to Front|Send to Back)/
  expect(rows.flatMap((row) => ofSelection.exec(row)?.[0] ?? [])).toEqual(grey)
})

test("a track that is too low to show its name is renamed, and what is typed is no command", async () => {
  await caughtUp()
  await at(0, [])
  // At this height the head has no room for the name, so the command has to bring up a field by
  // itself.
  await page.evaluate(() => __pelmorEditor.project()!.view.setLane("V1", { height: 26 }))
  await press("Control+k")
  await page.keyboard.type("Rename Track")
  await press("Enter")
  // Typing may only begin once the field has the focus; letters sent earlier would be commands.
  await page.waitForFunction(() => document.activeElement?.getAttribute("aria-label") === "Track name")
  await page.keyboard.type("Motion")
  await press("Enter")
  await page.waitForFunction(() => __pelmorEditor.project()!.view.laneState("V1").name === "Motion")
  // The name is kept in the view, so the source must be unchanged. A letter taken as a command,
  // such as the one that sets a marker, could show up here.
  expect(await read()).toBe(source)
})

test("clips are linked beside the source, and undo unlinks them", async () => {
  // Having no links at all counts as an empty list. The text is compared because the check runs in
  // the page and polls there.
  const links = (expected: string[][]) =>
    page.waitForFunction((text) => JSON.stringify(__pelmorEditor.project()!.view.tracks().links ?? []) === text, {}, JSON.stringify(expected)) // biome-ignore format: one call
  await caughtUp()
  await at(0, ["first", "late"])
  // With two clips selected the key links them, whereas with a single video it separates the
  // sound.
  await press("Control+l")
  await links([["index.tsx:first", "index.tsx:late"]])
  await press("Control+z")
  await links([])
  expect(await read()).toBe(source)
})

test("what is said while the scene plays lands on the track that recorded it", async () => {
  await caughtUp()
  await page.evaluate(() => {
    // A machine for tests has no microphone.
    const context = new AudioContext()
    const voice = context.createOscillator()
    const { stream } = voice.connect(context.createMediaStreamDestination()) as MediaStreamAudioDestinationNode
    voice.start()
    navigator.mediaDevices.getUserMedia = async () => stream
  })
  await at(1, [])
  // There can be such a button on each audio track; the first one is used.
  const [first] = await page.$$('[aria-label="Record a voice-over"]')
  await first!.click()
  // Half a second past the start at 1, so that there is something to write when the recording
  // stops.
  await page.waitForFunction(() => __pelmorEditor.project()!.playhead.time() > 1.5)
  await page.click('[aria-label="Stop voice-over recording"]')
  await vi.waitFor(async () => expect(await read()).not.toBe(source))
  // The start is exact, as the playhead stood at 1. The end depends on how fast the machine was,
  // so only its form is checked.
  expect(await written()).toEqual([
    expect.stringMatching(
      /^<audio src="voiceover.Voice-over 1.wav" start=\{1} end=\{[1-9][\d.]*} name="Voice-over 1.wav"/,
    ),
  ])
  // The lane of the films' own sound is taken then.
  await page.waitForFunction(() => {
    const { placed } = __pelmorEditor.project()!.view.tracks()
    return Object.values(placed?.audio ?? {}).includes(3)
  })
  await press("Control+z")
  await vi.waitFor(async () => expect(await read()).toBe(source))
})

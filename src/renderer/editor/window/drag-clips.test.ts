/*
 * Drives the timeline of a real editor window with mouse and keys, and checks what each gesture
 * writes into the source. `place` turns seconds and a lane into window coordinates, `drag`
 * performs a gesture between two such places, `changed` reads the new lines back from disk, and
 * `isUntouched` waits until the timeline looks as it did at first. All tests share one window and
 * one film, so each has to leave the source equal to `FILM` and nothing held down. A test that
 * fails halfway can therefore upset those after it.
 */
import { readFile } from "node:fs/promises"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import type { EditorProject } from "../project/editor-project"
import { startTestEditor, type TestEditor } from "./test-editor"

/** Each clip lasts three seconds, and its file goes on at both ends. */
const FILM = `export default () => (
  <stage id="stage">
    <scene id="main" width={1280} height={720} fps={25} active>
      <video id="a" src="cam.mp4" sourceIn={2} end={3} />
      <video id="b" src="cam.mp4" sourceIn={2} start={3} end={6} />
      <video id="c" src="cam.mp4" sourceIn={2} start={6} end={9} />
      <video id="cut" src="cam.mp4" start={9} keep={[[1, 3], [4, 5]]} />
      <group id="names">
        <text id="name" start={13} end={14}>Name</text>
      </group>
      <audio id="song" src="song.wav" end={12} volume={-6} />
    </scene>
  </stage>
)
`

let editor: TestEditor
let page: Page
let file: string

beforeAll(async () => {
  editor = await startTestEditor({ size: { width: 1600, height: 1100 } })
  ;({ page, file } = await editor.openFilm(FILM, {
    "cam.mp4": ["-f", "lavfi", "-i", "color=s=64x36:r=25:d=9,format=yuv420p,geq=lum='16+N*219/225':cb=128:cr=128"],
    "song.wav": ["-f", "lavfi", "-i", "sine=d=12"],
  }))
  // The canvas within the song's clip comes once the clip is laid out. `place` measures by this
  // clip, so nothing can be aimed at before.
  await page.waitForSelector('[data-tip^="song.wav  0.00-12.00s"] canvas')
  // The timeline takes a moment to fill a window that has another size now.
  let last: unknown
  // The first round compares with undefined and fails, so at least two measurements half a second
  // apart must agree before the tests start.
  await vi.waitFor(
    async () => {
      const before = last
      last = await place(7)
      expect(last).toEqual(before)
    },
    { interval: 500 },
  )
})
afterAll(() => editor.close())

/** A place in the window: a time on a lane, below the names of its clips. */
async function place(time: number, lane = "V1"): Promise<[x: number, y: number]> {
  // The song serves as the ruler: it starts at 0 and lasts 12 seconds, so a twelfth of its width
  // is one second. `place(7)` lies seven such twelfths right of its left edge. If the song in
  // `FILM` gets another start or end, this has to change too.
  const [left, second, top] = await page.evaluate((lane) => {
    const song = document.querySelector('[data-tip^="song.wav"]')!.getBoundingClientRect()
    const head = document.querySelector(`[aria-label="Target ${lane}"]`)!.getBoundingClientRect()
    return [song.left, song.width / 12, head.top + head.height / 2] as const
  }, lane)
  return [left + time * second, top + 12]
}

interface Drag {
  lane?: string
  /** From where to where, in seconds of the scene. The press is a bit before the first one with `isBefore`. */
  from: number
  to: number
  isBefore?: boolean
  /**
   * Without it the drag stays on the lane where it began. With neither lane given, `place` falls
   * back to V1 for both ends.
   */
  toLane?: string
  /** The key of the tool, and one that is held. */
  tool?: string
  held?: "Control" | "Alt" | "Shift"
}

/** A new build may come on show while the button is held. */
async function drag({ lane, from, to, isBefore, toLane = lane, tool = "v", held }: Drag): Promise<void> {
  // Both ends are measured before the press, because the ruler itself may move or be drawn anew
  // during the drag.
  const [x, y] = await place(from, lane)
  const [toX, toY] = await place(to, toLane)
  // Three pixels to the left lie on the end of the clip before a cut rather than on the start of
  // the next. The same shift applies at the target, so the distance dragged stays exactly `to -
  // from`.
  const before = isBefore ? 3 : 0
  // The tool is chosen before the modifier goes down; together they would be another shortcut.
  await page.keyboard.press(tool as "v")
  if (held) await page.keyboard.down(held)
  await page.mouse.move(x - before, y)
  await page.mouse.down()
  // Forces a new build in the middle of the gesture, so that every drag in the table also proves
  // that it survives one.
  await page.evaluate(() => __pelmorEditor.project()!.build.remount())
  await page.mouse.move(toX - before, toY, { steps: 5 })
  await page.mouse.up()
  // The modifier is let go after the button, so it still holds at the moment of the drop.
  if (held) await page.keyboard.up(held)
}

/** Until the timeline shows the film as it was. */
const isUntouched = () =>
  page.waitForFunction(() => {
    // A tip ends with the times of its clip, so a clip is found by when it plays. The answer is
    // its upper edge, or undefined when there is none with those times.
    const lasting = (times: string) => document.querySelector(`[data-tip$="${times}"]`)?.getBoundingClientRect().top
    // All pictures of `FILM` and the text, on one track. The cut clip starts at 9 and keeps two
    // and then one second, which gives the two parts 9 to 11 and 11 to 12. The song isn't among
    // them.
    const times = ["0.00-3.00s", "3.00-6.00s", "6.00-9.00s", "9.00-11.00s", "11.00-12.00s", "13.00-14.00s"]
    // What had to give way to a clip may come back to its track a moment later.
    return times.every((time) => lasting(time) !== undefined && lasting(time) === lasting(times[0]!))
  })

/** The lines of the source that weren't there before. */
async function changed(): Promise<string[]> {
  // Lines are compared as a set, so one that was only removed goes unnoticed here. The comparison
  // with the whole of `FILM` after the undo covers that.
  const known = new Set(FILM.split("\n"))
  const lines = (await readFile(file, "utf8")).split("\n").filter((line) => !known.has(line))
  // New elements get an id of six characters, which is cut out so that the expected lines needn't
  // know it. No id in `FILM` has six characters, so none of its own is lost.
  return lines.map((line) => line.trim().replace(/ id="[a-z0-9]{6}"/, ""))
}

// Each row gives the gesture and the lines that it must bring. Moving from 7 to 14 adds 7 seconds,
// so clip c goes from 6 to 13. Trimming the cut clip from 12 to 11.6 shortens its last kept range
// from 5 to 4.6. Slipping a second to the left shows later material, so `sourceIn` grows from 2 to
// 3. Stretching three seconds into two gives a rate of 3 / 2 = 1.5. With the ripple, the group
// that had no start gets -1.
test.each<[string, Drag, string[]]>([
  ["a clip moves", { from: 7, to: 14 }, ['<video id="c" src="cam.mp4" sourceIn={2} start={13} end={16} />']],
  ["a cut clip moves as one", { from: 11.5, to: 13.5 }, ['<video id="cut" src="cam.mp4" start={11} keep={[[1, 3], [4, 5]]} />']], // biome-ignore format: short
  ["a group moves with what is in it", { from: 13.5, to: 15.5 }, ['<group id="names" start={2}>']],
  ["an end is trimmed", { from: 3, to: 2, isBefore: true }, ['<video id="a" src="cam.mp4" sourceIn={2} end={2} />']],
  [
    "a part of a cut clip is trimmed",
    { from: 12, to: 11.6, isBefore: true },
    ['<video id="cut" src="cam.mp4" start={9} keep={[[1, 3], [4, 4.6]]} />'],
  ],
  [
    "what follows ripples",
    { from: 6, to: 5, isBefore: true, held: "Control" },
    [
      '<video id="b" src="cam.mp4" sourceIn={2} start={3} end={5} />',
      '<video id="c" src="cam.mp4" sourceIn={2} start={5} end={8} />',
      '<video id="cut" src="cam.mp4" start={8} keep={[[1, 3], [4, 5]]} />',
      '<group id="names" start={-1}>',
    ],
  ],
  [
    "a cut rolls",
    { from: 6, to: 7, isBefore: true, tool: "n" },
    [
      '<video id="b" src="cam.mp4" sourceIn={2} start={3} end={7} />',
      '<video id="c" src="cam.mp4" sourceIn={3} start={7} end={9} />',
    ],
  ],
  ["a clip slips", { from: 5, to: 4, tool: "y" }, ['<video id="b" src="cam.mp4" sourceIn={3} start={3} end={6} />']],
  [
    "a clip slides",
    { from: 4, to: 5, tool: "u" },
    [
      '<video id="a" src="cam.mp4" sourceIn={2} end={4} />',
      '<video id="b" src="cam.mp4" sourceIn={2} start={4} end={7} />',
      '<video id="c" src="cam.mp4" sourceIn={3} start={7} end={9} />',
    ],
  ],
  [
    "a clip is stretched",
    { from: 3, to: 2, isBefore: true, tool: "r" },
    ['<video id="a" src="cam.mp4" sourceIn={2} end={2} playbackRate={1.5} />'],
  ],
  [
    "the razor cuts",
    { from: 4, to: 4, tool: "c" },
    [
      '<video id="b" src="cam.mp4" sourceIn={2} start={3} end={4} />',
      '<video src="cam.mp4" sourceIn={3} start={4} end={6} />',
    ],
  ],
])("%s by hand, and back to the first byte", async (_name, gesture, expected) => {
  await drag(gesture)
  await vi.waitFor(async () => expect(await changed()).toEqual(expected))
  // The file may be written before the step can be undone, and Control+Z would then do nothing.
  await page.waitForFunction(() => __pelmorEditor.project()!.edits.undoState().canUndo)
  // Puts the selection tool back in hand, as the gesture may have left another one there.
  await page.keyboard.press("v")
  await page.keyboard.down("Control")
  await page.keyboard.press("z")
  await page.keyboard.up("Control")
  await vi.waitFor(async () => expect(await readFile(file, "utf8")).toBe(FILM))
  // After a single undo nothing may be left to undo. A gesture that changes several elements, such
  // as a ripple, thus has to be one step.
  await page.waitForFunction(() => !__pelmorEditor.project()!.edits.undoState().canUndo)
  await isUntouched()
})

test("Escape takes a drag back, and nothing is written", async () => {
  const [x, y] = await place(7)
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 200, y, { steps: 3 })
  // The old times must be gone from the clip's tip first. Otherwise Escape could come before the
  // drag had begun, and the test would prove nothing.
  await page.waitForFunction(() => !document.querySelector('[data-tip^="cam.mp4  6.00-9.00s"]'))
  await page.keyboard.press("Escape")
  // The clip has to be back while the button is still down. Letting go afterwards must not drop it
  // after all.
  await isUntouched()
  await page.mouse.up()
  expect(await readFile(file, "utf8")).toBe(FILM)
})

test("the frames beside the cuts follow a slip to its end", async () => {
  const [x, y] = await place(5)
  // The film brightens from black to white in its nine seconds.
  const shown = () =>
    page.$$eval("figure canvas", (canvases) =>
      canvases.map((canvas) => {
        // Brightness tells the time within the film: a grey of 85 gives 85 / 255 * 9 = 3 seconds.
        const [grey] = (canvas as HTMLCanvasElement).getContext("2d")!.getImageData(9, 9, 1, 1).data
        return Math.round((grey! / 255) * 9)
      }),
    )
  await page.keyboard.press("y")
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move((await place(4))[0], y)
  // The four frames are the last of clip a, the first and last of clip b, and the first of clip c.
  // A slip by one second makes b start at 3 and end at 6 in its file, while its neighbours stay at
  // 5 and 2.
  await vi.waitFor(async () => expect(await shown()).toEqual([5, 3, 6, 2]))
  // Still the same press: another second moves only the two middle frames, to 4 and 7.
  await page.mouse.move((await place(3))[0], y)
  await vi.waitFor(async () => expect(await shown()).toEqual([5, 4, 7, 2]))
  // Escape comes before the button is let go, so the slip is dropped and the film stays as it was.
  await page.keyboard.press("Escape")
  await page.mouse.up()
  await page.keyboard.press("v")
  await isUntouched()
})

test("quick hands: a press means what the edit before it brings, and keys edit nothing under a drag", async () => {
  const [x, y] = await place(4)
  const [next] = await place(5)
  await page.keyboard.press("c")
  // The two clicks follow each other without a wait. The second one hits the piece from 4 to 6
  // that the first cut has only just made.
  for (const at of [x, next]) await page.mouse.click(at, y)
  await vi.waitFor(async () =>
    expect(await changed()).toEqual([
      '<video id="b" src="cam.mp4" sourceIn={2} start={3} end={4} />',
      '<video src="cam.mp4" sourceIn={3} start={4} end={5} />',
      '<video src="cam.mp4" sourceIn={4} start={5} end={6} />',
    ]),
  )
  await page.keyboard.press("v")
  // Takes back the second cut alone, so one piece from 4 to 6 is there again. The press at 5.5 has
  // to grab that piece, not the one from 5 to 6.
  await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
  const [grabbed] = await place(5.5)
  await page.mouse.move(grabbed, y)
  await page.mouse.down()
  const [away] = await place(13.5)
  await page.mouse.move(away, y, { steps: 5 })
  // Pressed with the clip still in hand, Delete must do nothing; the clip is in the source after
  // the drop.
  await page.keyboard.press("Delete")
  await page.mouse.up()
  // Dragging from 5.5 to 13.5 adds 8 seconds, so the piece from 4 to 6 ends up from 12 to 14.
  await vi.waitFor(async () =>
    expect(await changed()).toEqual([
      '<video id="b" src="cam.mp4" sourceIn={2} start={3} end={4} />',
      '<video src="cam.mp4" sourceIn={3} start={12} end={14} />',
    ]),
  )
  // One undo for the move and one for the cut that was left.
  for (let step = 0; step < 2; step++) await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
  expect(await readFile(file, "utf8")).toBe(FILM)
  await isUntouched()
})

test("a track shows that it is muted or locked while the pointer is still on the button", async () => {
  // A point on the lane away from the buttons, where the pointer goes to end the hovering.
  const [x, y] = await place(10, "A1")
  const look = (button: string, style: "color" | "backgroundColor" | "cursor") =>
    page.$eval(button, (found, style) => getComputedStyle(found)[style], style)
  const heads = '[aria-label="Target A1"] + div'
  for (const [button, pressed, style] of [
    [`${heads} [aria-label="Mute track"]`, `${heads} [aria-label="Unmute track"]`, "backgroundColor"],
    [`${heads} [aria-label="Lock track"]`, `${heads} [aria-label="Unlock track"]`, "color"],
  ] as const) {
    // A click changes the button's label, so from here on it is found by `pressed`. The pointer
    // still rests on it.
    await page.click(button)
    await page.waitForSelector(pressed)
    // The look under the pointer must equal the look without it; a hover style that hid the state
    // would differ.
    const under = await look(pressed, style)
    await page.mouse.move(x, y)
    expect(await look(pressed, style)).toBe(under)
  }
  // Nor does the level of a locked clip seem to be there for dragging.
  expect(await look('[data-tip^="song.wav"] i', "cursor")).toBe("not-allowed")
  await page.click(`${heads} [aria-label="Unlock track"]`)
  await page.evaluate(() => __pelmorEditor.project()!.edits.undo())
  expect(await readFile(file, "utf8")).toBe(FILM)
  // Lets the window take in the undo before the next test writes its edits.
  await page.evaluate(() => __pelmorEditor.project()!.edits.caughtUp())
})

test("an undo leaves clips on their tracks that it doesn't change", async () => {
  // Returns only after the window has caught up with the edit, so the lanes read next belong to
  // it.
  const edit = (...edits: Parameters<EditorProject["edits"]["write"]>[0]) =>
    page.evaluate(async (edits) => {
      const project = __pelmorEditor.project()!
      await project.edits.write(edits)
      await project.edits.caughtUp()
    }, edits)
  const undo = () =>
    page.evaluate(async () => {
      const project = __pelmorEditor.project()!
      await project.edits.undo()
      await project.edits.caughtUp()
    })
  const lane = () =>
    page.evaluate(() => __pelmorEditor.project()!.timeline.view()!.tracks().lanes.audio["index.tsx:more"])
  // The new clip overlaps the song and gets a lane of its own. With the song removed that lane is
  // no longer forced, yet the clip must stay on 2, also after an unrelated edit to clip a.
  await edit({ kind: "insert", parent: "index.tsx:main", jsx: '<audio id="more" src="song.wav" end={9} />' })
  await edit({ kind: "remove", source: "index.tsx:song" })
  await edit({ kind: "set", source: "index.tsx:a", props: { opacity: 0.5 } })
  expect(await lane()).toBe(2)
  // Only the opacity is taken back, which is no reason to lay the audio out anew.
  await undo()
  expect(await lane()).toBe(2)
  for (let step = 0; step < 2; step++) await undo()
  expect(await readFile(file, "utf8")).toBe(FILM)
  await isUntouched()
})

test("Track Select takes all that follows a click, and a plain click takes one of them again", async () => {
  const selected = () =>
    page.evaluate(() =>
      __pelmorEditor
        .project()!
        .selection.sources()
        .map((source) => source.split(":")[1]),
    )
  const [x, y] = await place(7)
  await page.keyboard.press("a")
  await page.mouse.click(x, y)
  // The song is expected too, although it starts at 0. The list may hold more than these three,
  // but not clip b, which ends before the click.
  expect(await selected()).toEqual(expect.arrayContaining(["c", "names", "song"]))
  expect(await selected()).not.toContain("b")
  await page.keyboard.press("v")
  await page.mouse.click(x, y)
  expect(await selected()).toEqual(["c"])
})

test("a clip that is let go over the chat is attached there, and stays where it was", async () => {
  const [x, y] = await place(7)
  const chat = await page.waitForSelector("[data-place=agent] textarea")
  const to = (await chat!.boundingBox())!
  await page.keyboard.press("v")
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Some pixels inside the text field, so that the drop surely lands on it.
  await page.mouse.move(to.x + 20, to.y + 10, { steps: 5 })
  // The hint shows that the chat has noticed the clip; only then may the button be let go.
  await page.waitForSelector("::-p-text(Drop files to attach them)")
  await page.mouse.up()
  await page.waitForSelector('[data-place=agent] [aria-label="Remove cam.mp4"]')
  await isUntouched()
  expect(await changed()).toEqual([])
})

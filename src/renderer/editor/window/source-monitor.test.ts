/*
 * Edits a film from the Source monitor with keys and compares the source file that comes out. A
 * test puts its scene into the file, opens a recording or scene, marks a range, and inserts it
 * with a comma or overwrites with a full stop. Edits reach the file later than the keys, so
 * `written` and `steps` are polled. The window, the patches and the marks carry over from test to
 * test, which is why a patch that is switched is switched back at the end.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { pressKeys, startTestEditor, type TestEditor } from "./test-editor"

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
  const assets = join(editor.home, "film/assets")
  await mkdir(assets, { recursive: true })
  await writeFile(join(assets, "words.srt"), "1\n00:00:02,000 --> 00:00:04,000\nHello\n")
  const picture = ["-f", "lavfi", "-i", "testsrc2=s=64x36:r=25:d=20"]
  const take = [...picture, "-f", "lavfi", "-i", "sine=d=20", "-pix_fmt", "yuv420p", "-shortest"]
  const takes = [1, 2, 3, 4, 5].map((n) => [`take${n}.mp4`, take])
  const source = `${HEAD}\n      <text id="first" end={1}>First</text>\n${FOOT}`
  const camera = ["-f", "lavfi", "-i", "color=red:s=64x36:d=2", "-c:v", "prores_ks"]
  ;({ page, file } = await editor.openFilm(source, { ...Object.fromEntries(takes), "camera.mov": camera }))
  // Five takes, the camera file and the captions make seven. Before that, a name typed into the
  // search might find nothing.
  await page.waitForFunction(() => __pelmorEditor.project()!.libraries.own.assets().length === 7)
})
afterAll(() => editor.close())

const press = (...presses: string[]) => pressKeys(page, ...presses)

/** The elements of the scene that is worked on, one a line. Ids that edits gave are left out. */
async function clips(): Promise<string[]> {
  const source = await readFile(file, "utf8")
  // The first `</scene>` ends the slice, so the scene that is worked on has to stand before the
  // intro. The 9 is the length of the text searched for.
  const scene = source.slice(source.indexOf("fps={25}>") + 9, source.indexOf("</scene>"))
  return scene
    .trim()
    .split("\n")
    .map((line) => line.trim().replace(/ id="[a-z0-9]{6}"/, ""))
}

const steps = () => page.evaluate(() => __pelmorEditor.project()!.edits.undoState().steps)
const caughtUp = () => page.evaluate(() => __pelmorEditor.project()!.edits.caughtUp())
const goTo = (time: number) => page.evaluate((time) => __pelmorEditor.project()!.playback.setTime(time), time)
const time = () => page.evaluate(() => __pelmorEditor.project()!.playhead.time())

/** Whoever knows the keys goes on at once, before the file has been found. */
async function open(name: string): Promise<void> {
  await press("Control+k")
  await page.keyboard.type(name)
  await press("Enter")
}

const written = async (expected: readonly unknown[]) => vi.waitFor(async () => expect(await clips()).toEqual(expected))

test("a minute of film is cut out of five recordings with the keyboard alone, one step for each edit", async () => {
  const first = await clips()
  // Take and second both follow from the index: the twelfth is take2 from 11 s. The longest reach
  // is 16 s, within the 20 s of a recording.
  const takes = Array.from({ length: 12 }, (_, i) => ({ take: `take${(i % 5) + 1}.mp4`, from: i }))
  const seconds = (count: number) => Array.from({ length: count }, () => "Shift+ArrowRight")
  for (const { take, from } of takes) {
    await open(take)
    // The out mark includes its own frame. One frame back from the fifth second therefore gives a
    // clip of exactly five seconds.
    await press("Home", ...seconds(from), "i", ...seconds(5), "ArrowLeft", "o", ",")
    // `from` is also the number of edits made so far, so it tells when this one has arrived.
    await vi.waitFor(async () => expect(await steps()).toHaveLength(from + 1))
  }
  const cut = takes.map(({ take, from }) => {
    // A clip from the very start of its recording gets no `sourceIn`.
    const sourceIn = from > 0 ? ` sourceIn={${from}}` : ""
    return `<video src="${take}" start={${5 * from}} end={${5 * from + 5}}${sourceIn} width={1280} height={720} />`
  })
  // Each insert pushes the text on by 5 s, so after twelve it has moved from 0 to 60.
  await written(['<text id="first" end={61} start={60}>First</text>', ...cut])

  // From edit to edit, though the new clip is selected.
  await vi.waitFor(async () => expect(await time()).toBeCloseTo(60))
  await press("ArrowUp", "ArrowUp", "ArrowUp", "ArrowDown")
  // Up goes from 60 to 55, 50 and 45, and down returns to 50.
  expect(await time()).toBeCloseTo(50)
  // take2 is still open from the last round, so its first two seconds are marked anew.
  await press("Home", "i", ...seconds(2), "ArrowLeft", "o", ".")
  await vi.waitFor(async () => expect((await steps()).at(-1)).toBe("Overwrite take2.mp4"))
  // The clip from 50 to 55 began at source second 10. It loses its first two seconds, so it now
  // starts at 52 with source second 12.
  const last = '<video src="take1.mp4" start={52} end={55} sourceIn={12} width={1280} height={720} />'
  const over = '<video src="take2.mp4" start={50} end={52} width={1280} height={720} />'
  await written(expect.arrayContaining([last, over]))

  // Twelve inserts and one overwrite make thirteen steps, and each undo is awaited before the
  // next.
  for (let left = 12; left >= 0; left--) {
    await press("Control+z")
    await vi.waitFor(async () => expect(await steps()).toHaveLength(left))
  }
  await written(first)
})

/** Shows another film, given as what stands in its scene; its last element says when it is there. */
async function show(scene: string, above = ""): Promise<void> {
  await writeFile(file, `${above}${HEAD}\n${scene}\n${FOOT}`)
  // The scene needs at least one id, and its last one must not occur in the film before. Otherwise
  // the wait would end while the old film still shows.
  const last = [...scene.matchAll(/ id="(\w+)"/g)].at(-1)![1]!
  await page.waitForFunction((id) => __pelmorEditor.project()!.picture.node(`index.tsx:${id}`), {}, last)
  await caughtUp()
}

test("the meters read what the Source monitor plays", async () => {
  await open("take1.mp4")
  await press("l")
  // Waits for a number in place of the bare dash.
  await page.waitForFunction(() => /-\d/.test(document.querySelector("[data-value=momentary] dd")!.textContent!))
  await press("k")
  await page.waitForSelector('[aria-label="Audio meters"] ::-p-text(Not playing)')
})

test("a film that the browser can't play shows as soon as it is open", async () => {
  await open("camera.mov")
  await page.waitForFunction(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('canvas[aria-label="Source picture"]')
    const at = [(canvas?.width ?? 0) / 2, (canvas?.height ?? 0) / 2] as const
    // The film is plain red, so a strong red value in the middle pixel means that a frame was
    // drawn. Without a canvas the result is null and the wait goes on. No play key is pressed.
    return canvas && canvas.getContext("2d")!.getImageData(...at, 1, 1).data[0]! > 200
  })
})

test("a picture alone takes the place of a picture alone, in one step", async () => {
  await show('<video id="v" src="take1.mp4" end={10} width={1280} height={720} />')
  // Without this patch just the picture of take2 goes into the film.
  await page.click('[aria-label="Source patch A1"]')
  await open("take2.mp4")
  await press("Home", "i", "Shift+ArrowRight", "Shift+ArrowRight", "ArrowLeft", "o")
  await goTo(4)
  const before = await steps()
  await press(".")
  // The two seconds land at 4, so the old picture is split into 0 to 4 and 6 to 10. Its sound has
  // to go on underneath, so it becomes an audio element of the full length, and both picture parts
  // are muted.
  await written([
    '<video id="v" src="take1.mp4" end={4} width={1280} height={720} muted />',
    '<video src="take1.mp4" end={10} width={1280} height={720} muted start={6} sourceIn={6} />',
    '<audio src="take1.mp4" end={10} />',
    '<video src="take2.mp4" start={4} end={6} width={1280} height={720} muted />',
  ])
  await vi.waitFor(async () => expect(await steps()).toEqual([...before, "Overwrite take2.mp4"]))
  await page.click('[aria-label="Source patch A1"]')
})

test("undo takes back the last edit that was asked for, however quickly the keys follow", async () => {
  await show('<rect id="r" end={1} width={100} height={100} />')
  const before = await steps()
  await open("take1.mp4")
  await press(",")
  await open("take2.mp4")
  await press(",", "Control+z")
  // The steps read the same before the second insert as after its undo. The one step to redo tells
  // the two apart.
  await page.waitForFunction(() => __pelmorEditor.project()!.edits.undoState().redoSteps.length === 1)
  await caughtUp()
  expect(await steps()).toEqual([...before, "Insert take1.mp4"])
})

test("what is put over a cut clip leaves the rest of that where it is", async () => {
  await show(
    '<video id="c" src="take1.mp4" keep={kept} width={1280} height={720} />',
    "const kept = [[0, 2], [5, 9]]\n",
  )
  await open("take2.mp4")
  await press("Home", "i", "Shift+ArrowRight", "ArrowLeft", "o")
  await goTo(1)
  await press(".")
  // The clip shows source 0 to 2 and then 5 to 9, with the cut at film second 2. Covering 1 to 2
  // shortens the first part to 0 to 1, written into the constant itself, and the second part
  // becomes a clip that still starts at 2.
  await written([
    '<video id="c" src="take1.mp4" keep={kept} width={1280} height={720} />',
    '<video src="take1.mp4" keep={[[5, 9]]} width={1280} height={720} start={2} />',
    '<video src="take2.mp4" start={1} end={2} width={1280} height={720} />',
  ])
  expect(await readFile(file, "utf8")).toContain("const kept = [[0, 1]]")
})

test("an edit that the source refuses leaves nothing behind", async () => {
  // The end is a call and not a plain number, and the edit at 9 falls inside this clip.
  await show('<video id="w" src="take1.mp4" end={Number(10)} width={1280} height={720} />')
  await page.click('[aria-label="Source patch A1"]')
  const [film, before] = [await clips(), await steps()]
  await open("take2.mp4")
  await goTo(9)
  await press(".")
  await page.waitForSelector("[role=alert]")
  // The alert may come before the work on the file is over, so the comparison waits for that.
  await caughtUp()
  await written(film)
  await vi.waitFor(async () => expect(await steps()).toEqual(before))
  await page.click('[aria-label="Source patch A1"]')
})

test("a scene lands as one clip or as clips of their own, cut to the range; captions follow the copy of their clip", async () => {
  await show('<text id="first" end={1}>First</text>')
  await goTo(1)
  await open("Intro")
  // The range runs from 2 s to the end of the intro at 5, so the group lasts 3 s from the playhead
  // at 1. The bar, which ended at 3, keeps one second. The recording started at 1 and is entered a
  // second late, so its `sourceIn` goes from 2 to 3.
  await press("Home", "Shift+ArrowRight", "Shift+ArrowRight", "i", ".")
  const first = '<text id="first" end={1}>First</text>'
  await written([
    first,
    '<group name="Intro" start={1} end={4}>',
    '<rect x={0} y={0} width={1280} height={720} fill="navy" start={0} end={3} />',
    '<rect end={1} width={100} height={100} fill="red" start={0} />',
    '<video src="take1.mp4" start={0} end={3} sourceIn={3} />',
    expect.stringMatching(/^<captions src="words.srt" follow="[a-z0-9]{6}" \/>$/),
    "</group>",
  ])
  await caughtUp()
  // Captions that followed a missing id would be an issue here.
  expect(await page.evaluate(() => __pelmorEditor.project()!.picture.spans()!.issues.length)).toBe(0)
  await press("Control+z")
  await written([first])

  await press("Control+k")
  await page.keyboard.type("scenes as nests")
  await press("Enter")
  await caughtUp()
  await goTo(1)
  // The marks in the intro still stand. This time the times are those of the film, not of a group:
  // the bar runs from 1 to 2 and the recording from 1 to 4.
  await press(".")
  await written([
    first,
    '<rect end={2} width={100} height={100} fill="red" start={1} />',
    '<video src="take1.mp4" start={1} end={4} sourceIn={3} />',
  ])
})

// What people wait for in films of two hours with 1,500 cuts, in one file and in five, beside one of the same length with
// 20 cuts.
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { Page } from "puppeteer-core"
import { cancelExport, exportScene } from "../../src/main/export/export-scene"
import { check } from "../../src/main/export/tools/check"
import { ffmpeg } from "../../src/main/media/ffmpeg"
import { pressKeys, startTestEditor } from "../../src/renderer/editor/window/test-editor"
import { startHiddenApp } from "../apps/hidden-app"
import { median, timed } from "../figures/measure"
import { besides, type Wait } from "./wait"

/**
 * With 1,500 cuts a clip lasts 4.8 s, with 20 cuts 360 s.
 */
const LENGTH_S = 7200
/**
 * The first shape is the one that the others are compared with, so it has to stay in front. The
 * cuts must divide evenly among the files, as `writeFilm` makes an array of that share for each
 * file.
 */
const SHAPES: readonly Shape[] = [
  { name: "20 cuts", cuts: 20, files: 5 },
  { name: "1,500 cuts in five files", cuts: 1500, files: 5 },
  { name: "1,500 cuts in one file", cuts: 1500, files: 1 },
]
const TURNS = 2
const EDITS = 2

/**
 * `cuts` is the number of main clips in the whole film, not in each file.
 */
interface Shape {
  name: string
  cuts: number
  files: number
}

export async function longFilm(): Promise<Wait[]> {
  const editor = await startTestEditor()
  // The app once more, with a hidden window of its own that checks and exports.
  const { app, stop } = await startHiddenApp(editor.home)
  const { services } = app
  const footage = await makeFootage(editor.home)
  const films: { name: string; id: string; times: Record<string, number[]> }[] = []
  for (const shape of SHAPES) {
    const dir = join(editor.home, shape.name)
    await writeFilm(dir, shape, footage)
    await services.projects.open(dir)
    // The id comes from the editor but is also used for checks and exports in the hidden app, so
    // both must know the film by the same one. The films keep the order of `SHAPES`.
    films.push({ name: shape.name, id: (await editor.projects.open(dir)).id, times: {} })
  }
  const page = await editor.open(films[0]!.id)
  await page.setViewport({ width: 1440, height: 900 })

  async function measure({ id, times }: (typeof films)[number]): Promise<void> {
    // Appends to what earlier turns noted, so that the medians at the end span all turns.
    const note = (what: string, ms: number) => {
      times[what] = [...(times[what] ?? []), ms]
    }
    const edits = async (when: string) => {
      for (let i = 0; i < EDITS; i++) {
        const { remove, paste } = await editStart(page)
        note(`ripple delete at the start${when}`, remove)
        note(`paste at the start${when}`, paste)
      }
    }
    editor.show(id)
    // The id is compared too, because the film shown before also has a duration and would end the
    // wait at once.
    await page.waitForFunction(
      (id) => __pelmorEditor.project()?.id === id && __pelmorEditor.project()?.picture.duration(),
      {},
      id,
    )
    await sleep(3000)
    // One round of edits that isn't noted, so that the first edits after opening don't weigh on
    // the figures.
    await editStart(page)
    await edits("")
    // Only in the first turn of each film; later turns find the entry and skip it. The check
    // therefore has a single figure, while each kind of edit has four, from two turns of two.
    if (!times.check) {
      const { run } = check({ projects: services.projects, worker: services.worker })
      const context = { signal: new AbortController().signal, progress() {}, mcpUrl: "" }
      note("check", await timed(() => run({ projectId: id, id: "main" }, context)))
    }
    // The second turn exports under the same names again, hence `replace`.
    const jobs = await Promise.all(
      ["one", "two"].map((name) => exportScene(services, id, "main", `${name}.mp4`, { replace: true })),
    )
    // The edits are timed only when both exports have frames done, not while they are still
    // getting ready.
    while (jobs.some((job) => job.framesDone === 0)) await sleep(100)
    await edits(" while two exports run")
    // Both exports must be over before the next film is measured, or they would slow it down.
    // Whatever `finished` rejects with is dropped, as an export that was cancelled has no result
    // to wait for.
    for (const job of jobs) {
      cancelExport(services, job.id)
      await job.finished.catch(() => {})
    }
  }
  // The films take turns instead of being measured twice in a row, so a machine that gets slower
  // over the run affects all of them.
  for (let turn = 0; turn < TURNS; turn++) for (const film of films) await measure(film)
  await stop()
  await editor.close()
  // The film with 20 cuts gives the reference for each row of the other two, matched by the name
  // of the measurement. A name noted for only some films would have no counterpart here.
  const [few, ...long] = films
  return long.flatMap(({ name, times }) =>
    Object.keys(times).map((what) =>
      besides(`${name}: ${what}`, median(few!.times[what]!), median(times[what]!), "1.5 times, or 200 ms more"),
    ),
  )
}

/** Takes the first clip out with its time, and pastes it there again. */
export async function editStart(page: Page): Promise<{ remove: number; paste: number }> {
  // Sets the playhead to the start and selects the first clip whose span in the scene begins at
  // exactly 0. The film must have one, and with a source to select.
  await page.evaluate(() => {
    const project = __pelmorEditor.project()!
    project.playback.setTime(0)
    const first = project.picture.scene()!.children.find((clip) => project.picture.sceneSpan(clip)?.[0] === 0)!
    project.selection.select(first.source!)
  })
  // The copy has to come before the removal, which leaves nothing selected to copy. It isn't
  // timed.
  await pressKeys(page, "Control+c")
  const remove = await untilShown(page, "Shift+Delete")
  // The paste goes in at the playhead, so that is put back to the start first. The film is then as
  // it was, and the next edit finds the same clip.
  await page.evaluate(() => __pelmorEditor.project()!.playback.setTime(0))
  const paste = await untilShown(page, "Control+Shift+V")
  return { remove, paste }
}

/** From a key to the film on screen that is longer or shorter for it, and ready for the next edit. */
async function untilShown(page: Page, keys: string): Promise<number> {
  // Started but not awaited yet: the listener has to be in the page before the key is pressed.
  // Awaiting here would wait for a key that never comes.
  const shown = page.evaluate(async () => {
    const project = __pelmorEditor.project()!
    const before = project.picture.duration()
    const pressed = await new Promise<number>((go) => {
      // Control and Shift send keydowns of their own, which the pattern passes over. With Shift
      // held the key is "V", hence the `i`. The event's time is on the same clock as
      // `performance.now()`, so a key that waits in a busy page counts as well.
      addEventListener("keydown", ({ key, timeStamp }) => /^(Delete|v)$/i.test(key) && go(timeStamp), { capture: true })
    })
    // Looks once per frame for another length of the film. An edit that left the length as it was
    // would keep this going forever.
    while (project.picture.duration() === before) await new Promise(requestAnimationFrame)
    await project.edits.caughtUp()
    // A frame callback runs before its frame is painted, so only the second one comes after a
    // painting of the new state.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
    return performance.now() - pressed
  })
  // What the last edit left to do would count for this one.
  await sleep(1000)
  await pressKeys(page, keys)
  return shown
}

/** As long as the longest clip. */
export async function makeFootage(folder: string): Promise<string> {
  const [shot, footage] = [join(folder, "shot.mp4"), join(folder, "footage.mp4")]
  const made = ["-f", "lavfi", "-i", "testsrc=s=320x180:r=25:d=12", "-f", "lavfi", "-i", "sine=d=12"]
  await ffmpeg([...made, "-pix_fmt", "yuv420p", "-g", "25", shot])
  // Loops the 12 s shot to 400 s without encoding it again. The longest clip takes 360 s and
  // begins at most 6 s in, so the file never runs out.
  await ffmpeg(["-stream_loop", "-1", "-i", shot, "-t", "400", "-c", "copy", footage])
  return footage
}

/** Clips with sound; every fourth has a title that fades in, a picture that moves in, or music. */
export async function writeFilm(dir: string, { cuts, files }: Shape, footage: string): Promise<void> {
  await mkdir(join(dir, "assets"), { recursive: true })
  await ffmpeg(["-i", footage, "-c", "copy", join(dir, "assets", "shot.mp4")])
  const length = LENGTH_S / cuts
  const clip = (i: number) => {
    // Rounding takes away what floating point adds, as 3 × 4.8 gives 14.399999999999999. The end
    // is worked out like the start of the next clip, so the two meet without a gap.
    const start = +(i * length).toFixed(3)
    const times = `start={${start}} end={${+((i + 1) * length).toFixed(3)}}`
    // Three entries for four remainders: clips 3, 7, 11 and so on find `undefined` here, which
    // becomes an empty list below and adds nothing.
    const beside = [
      `<text id="t${i}" ${times} fontSize={48} color="white" opacity={Math.min(1, time() - ${start})}>Title ${i}</text>`,
      `<video id="b${i}" src="shot.mp4" ${times} muted width={640} height={360}>
        <keyframeTrack property="x"><keyframe time={0} value={0} /><keyframe time={2} value={100} /></keyframeTrack>
      </video>`,
      `<audio id="m${i}" src="shot.mp4" ${times} volume={-12} />`,
    ][i % 4]
    const shot = `<video id="c${i}" src="shot.mp4" ${times} sourceIn={${i % 7}} width={1280} height={720} />`
    return [shot, beside ?? []].flat().join("\n      ")
  }
  const share = cuts / files
  const reels = Array.from({ length: files }, (_, reel) => `Reel${reel + 1}`)
  for (const [reel, name] of reels.entries()) {
    // Numbers run on through the files, and with them ids and times. With 300 clips in each, the
    // second file begins at clip 300, which is at 1,440 s.
    const clips = Array.from({ length: share }, (_, i) => clip(reel * share + i))
    await writeFile(
      join(dir, `${name}.tsx`),
      `import { useTicker } from "@pelmor/jsx"

export const ${name} = () => {
  const { time } = useTicker()
  return (
    <>
      ${clips.join("\n      ")}
    </>
  )
}
`,
    )
  }
  await writeFile(
    join(dir, "index.tsx"),
    `${reels.map((name) => `import { ${name} } from "./${name}"`).join("\n")}

export default () => (
  <stage id="stage">
    <scene id="main" name="Main" width={1280} height={720} fps={25} active>
${reels.map((name) => `      <${name} />`).join("\n")}
    </scene>
  </stage>
)
`,
  )
}

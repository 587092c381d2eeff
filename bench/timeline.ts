// What the editor's page does for one frame while somebody works on the timeline, in films of several lengths with as much
// of them in view, and how many of its effects run for one step. `node bench/run.mjs timeline`
import { readFile } from "node:fs/promises"
import { resolve } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import * as esbuild from "esbuild"
import type { Page } from "puppeteer-core"
import { page as pageBuild } from "../scripts/page-build.mjs"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { median, threadTime } from "./figures/measure"
import { writeLongTimeline } from "./films/long-timeline"
import { showHalfMinute } from "./films/show-half-minute"

const FRAMES = 60
const ROUNDS = 5

declare global {
  /** How many memos and effects have run. */
  var effectRuns: number
}

/** Counts each run of the framework's memos and effects. */
const counting: esbuild.Plugin = {
  name: "counting",
  setup(build) {
    build.onLoad({ filter: /solid-js\/dist\/solid\.js$/ }, async ({ path }) => {
      const code = await readFile(path, "utf8")
      // "$&" puts the matched text back, so the counter becomes the first statement of the
      // function that runs each computation.
      const counted = code.replace("function runComputation(node, value, time) {", "$& globalThis.effectRuns++;")
      // A replacement that finds nothing returns the text as it was. Without this check an update
      // of the framework would give counts of 0 instead of an error.
      if (counted === code) throw new Error("The framework runs its effects in another way now.")
      // The counter has to be a number before the first computation runs: undefined++ would make
      // it NaN, and it would stay so.
      return { contents: `globalThis.effectRuns ??= 0;\n${counted}`, loader: "js" }
    })
  },
}

// One length can be given as an argument. Each length gets an editor and a project of its own, so
// nothing carries over from one to the next.
for (const clips of process.argv[3] ? [Number(process.argv[3])] : [100, 1_000, 5_000, 10_000]) await measure(clips)
process.exit()

async function measure(clips: number): Promise<void> {
  const editor = await startTestEditor({ buildPage })
  const { id, dir } = await editor.projects.create(`${clips} clips`)
  await writeLongTimeline(dir, clips)
  const page = await editor.open(id)
  await showHalfMinute(page)
  // Times come before counts, since counting changes the selection and moves the playhead. Both
  // need the half minute on show, as dragging looks for a clip within the window.
  const frame = await workPerFrame(page)
  const runs = await effectsPerStep(page)
  const figures = [
    ...Object.entries(frame).map(([name, ms]) => `${name} ${ms.toFixed(1)} ms`),
    ...Object.entries(runs).map(([name, count]) => `${count} effects for a ${name}`),
  ]
  console.log(`${clips} clips: ${figures.join(", ")}`)
  await editor.close()
}

async function buildPage(outdir: string): Promise<void> {
  // esbuild asks plugins in their order and takes the first that returns contents. Counting stands
  // first so that no plugin of the page's own build can load the framework's file before it.
  const plugins = [counting, ...(pageBuild.plugins ?? [])]
  const entryPoints = [resolve("src/renderer/index.tsx")]
  const options = { ...pageBuild, plugins, entryPoints, outdir }
  // Splitting works in esbuild with the "esm" format only.
  await esbuild.build({ ...options, format: "esm", splitting: true })
}

/** Milliseconds of the page's main thread for each frame: its code, styles, layout and painting. */
async function workPerFrame(page: Page): Promise<Record<string, number>> {
  const time = await threadTime(page)
  // The work is sent to the page as source text, so the functions below may use only their
  // argument and what the page itself has. 300 ms of the thread for 60 frames make 5 ms a frame;
  // the median of five rounds counts.
  const measure = async (work: (frames: number) => Promise<unknown>) => {
    const rounds: number[] = []
    for (let round = 0; round < ROUNDS; round++) rounds.push((await time(() => page.evaluate(work, FRAMES))) / FRAMES)
    return median(rounds)
  }
  // A round whose result is dropped, so that code that runs for the first time doesn't weigh on
  // scrolling, the first to be measured.
  await measure(scroll)
  return {
    scrolling: await measure(scroll),
    zooming: await measure(zoom),
    playing: await measure(play),
    dragging: await measure(drag),
  }
}

/** To and fro, so that a short film stays in view. */
async function scroll(frames: number): Promise<void> {
  const panel = document.querySelector('[aria-label="Timeline"]')!
  for (let i = 0; i < frames; i++) {
    // 15 frames of 16 pixels one way, then 15 back: 240 pixels out and in. After 60 frames the
    // view is where it began, and each round finds the same.
    panel.dispatchEvent(new WheelEvent("wheel", { bubbles: true, deltaX: i % 30 < 15 ? 16 : -16 }))
    await new Promise(requestAnimationFrame)
  }
}

async function zoom(frames: number): Promise<void> {
  const panel = document.querySelector('[aria-label="Timeline"]')!
  for (let i = 0; i < frames; i++) {
    // Browsers report a pinch as a wheel event with Ctrl held. Ten steps in and ten out cancel
    // each other, so 60 frames are three full turns.
    panel.dispatchEvent(new WheelEvent("wheel", { bubbles: true, ctrlKey: true, deltaY: i % 20 < 10 ? -4 : 4 }))
    await new Promise(requestAnimationFrame)
  }
}

async function play(frames: number): Promise<void> {
  const { playback } = __pelmorEditor.project()!
  playback.play()
  for (let i = 0; i < frames; i++) await new Promise(requestAnimationFrame)
  playback.pause()
}

/** Drags a clip for that many frames, and takes it back. Answers how many effects one more step ran. */
async function drag(frames: number): Promise<number> {
  // Only a clip that lies wholly between 400 and 1300 pixels will do, so that there is room for
  // the pointer to move beside it.
  const clip = [...document.querySelectorAll<HTMLElement>('[data-tip^="shot.mp4 "]')].find((each) => {
    const { left, right } = each.getBoundingClientRect()
    return left > 400 && right < 1300
  })!
  const { left, top } = clip.getBoundingClientRect()
  const [x, y] = [left + 20, top + 8]
  const send = (type: string, by: number) =>
    clip.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: x + by, clientY: y, button: 0, buttons: 1 }))
  const frame = () => new Promise(requestAnimationFrame)
  send("pointerdown", 0)
  for (let i = 0; i < frames; i++) {
    // The pointer is 10 to 39 pixels from where it went down, and at another place on each frame,
    // so no step is without work.
    send("pointermove", 10 + (i % 30))
    await frame()
  }
  const before = globalThis.effectRuns
  // 17 differs from the last offset in both uses: 39 after 60 frames, 12 after 3. An unchanged
  // place might run no effects.
  send("pointermove", 17)
  await frame()
  const runs = globalThis.effectRuns - before
  // Guards the times, too: if the page ignored these events, a cheap frame would look like a fast
  // drag.
  if (runs === 0) throw new Error("Nothing was dragged.")
  // Gives up the drag instead of dropping the clip, so that the next round starts from the same
  // film.
  dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }))
  return runs
}

async function effectsPerStep(page: Page): Promise<Record<string, number>> {
  const step = await page.evaluate(drag, 3)
  // What the end of the drag sets off gets time to settle before the next counts.
  await sleep(500)
  const [seek, click] = await page.evaluate(async () => {
    const project = __pelmorEditor.project()!
    // Counts what runs from the call up to the next frame, whether at once or put off until then.
    const count = async (work: () => void) => {
      const before = globalThis.effectRuns
      work()
      await new Promise(requestAnimationFrame)
      return globalThis.effectRuns - before
    }
    const sources = ["c3", "c6"].map((id) => `index.tsx:${id}`)
    project.selection.select(sources[0])
    // The timeline first turns to where the playhead is.
    project.playback.setTime(project.playhead.time() + 0.04)
    await new Promise((later) => setTimeout(later, 500))
    // The elements are awaited one after the other, so the effects of the seek are over before the
    // click is counted. The click moves the selection from the first clip to the second.
    return [
      await count(() => project.playback.setTime(project.playhead.time() + 0.04)),
      await count(() => project.selection.select(sources[1])),
    ]
  })
  return { seek: seek!, click: click!, "drag step": step }
}

// What the editor's page does for one frame while somebody works on the timeline, in films of several lengths with as much
// of them in view, and how many of its effects run for one step. `node bench/run.mjs timeline`
import { readFile } from "node:fs/promises"
import { resolve } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { pathToFileURL } from "node:url"
import * as esbuild from "esbuild"
import type { Page } from "puppeteer-core"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { writeLongTimeline } from "./long-timeline"
import { median } from "./measure"
import { openFilm, showHalfMinute } from "./open-film"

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
      const counted = code.replace("function runComputation(node, value, time) {", "$& globalThis.effectRuns++;")
      if (counted === code) throw new Error("The framework runs its effects in another way now.")
      return { contents: `globalThis.effectRuns ??= 0;\n${counted}`, loader: "js" }
    })
  },
}

for (const clips of process.argv[3] ? [Number(process.argv[3])] : [100, 1_000, 5_000, 10_000]) await measure(clips)
process.exit()

async function measure(clips: number): Promise<void> {
  const editor = await startTestEditor({ buildPage })
  const { id, dir } = await editor.projects.create(`${clips} clips`)
  await writeLongTimeline(dir, clips)
  const page = await editor.open()
  await openFilm(page, id)
  await showHalfMinute(page)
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
  // It reads files beside itself, so it isn't bundled.
  const { page: pageBuild } = await import(pathToFileURL("scripts/page-build.mjs").href)
  const plugins = [counting, ...(pageBuild.plugins as esbuild.Plugin[])]
  const entryPoints = [resolve("src/renderer/index.tsx")]
  const options = { ...(pageBuild as esbuild.BuildOptions), plugins, entryPoints, outdir }
  await esbuild.build({ ...options, format: "esm", splitting: true })
}

/** Milliseconds of the page's main thread for each frame: its code, styles, layout and painting. */
async function workPerFrame(page: Page): Promise<Record<string, number>> {
  const session = await page.createCDPSession()
  // The time that the thread itself has run, so that a busy machine tells the same.
  await session.send("Performance.enable", { timeDomain: "threadTicks" })
  const worked = async () => {
    const { metrics } = await session.send("Performance.getMetrics")
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000
  }
  const measure = async (work: string) => {
    const rounds: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const before = await worked()
      await page.evaluate(work)
      rounds.push(((await worked()) - before) / FRAMES)
    }
    return median(rounds)
  }
  const wheel = (init: string) => `(async () => {
    const panel = document.querySelector('[aria-label="Timeline"]')
    for (let i = 0; i < ${FRAMES}; i++) {
      panel.dispatchEvent(new WheelEvent("wheel", { bubbles: true, ${init} }))
      await new Promise(requestAnimationFrame)
    }
  })()`
  // To and fro, so that a short film stays in view.
  const scroll = wheel("deltaX: i % 30 < 15 ? 16 : -16")
  await measure(scroll)
  return {
    scrolling: await measure(scroll),
    zooming: await measure(wheel("ctrlKey: true, deltaY: i % 20 < 10 ? -4 : 4")),
    playing: await measure(`(async () => {
      const project = __pelmorEditor.project()
      project.playback.play()
      for (let i = 0; i < ${FRAMES}; i++) await new Promise(requestAnimationFrame)
      project.playback.pause()
    })()`),
    dragging: await measure(`(${drag})(${FRAMES})`),
  }
}

/** Drags a clip for that many frames, and takes it back. Answers how many effects one more step ran. */
async function drag(frames: number): Promise<number> {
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
    send("pointermove", 10 + (i % 30))
    await frame()
  }
  const before = globalThis.effectRuns
  send("pointermove", 17)
  await frame()
  const runs = globalThis.effectRuns - before
  dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }))
  return runs
}

async function effectsPerStep(page: Page): Promise<Record<string, number>> {
  const step = await page.evaluate(`(${drag})(3)`)
  await sleep(500)
  const [seek, click] = await page.evaluate(async () => {
    const project = __pelmorEditor.project()!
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
    return [
      await count(() => project.playback.setTime(project.playhead.time() + 0.04)),
      await count(() => project.selection.select(sources[1])),
    ]
  })
  return { seek: seek!, click: click!, "drag step": step as number }
}

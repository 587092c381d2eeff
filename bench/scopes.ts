// What the scopes cost a playing film: the frames that the window draws with and without them, and its page's work for
// each. Both take turns in one run. `node bench/run.mjs scopes`
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { Page } from "puppeteer-core"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { makeSampleFilm } from "../src/renderer/test-view/sample-film"
import { threadTime } from "./figures/measure"

const ROUNDS = 5
const FRAMES = 120

const editor = await startTestEditor()
const film = join(editor.home, "film")
await makeSampleFilm(film)
const { id } = await editor.projects.open(film)
const page = await editor.open(id)
const time = await threadTime(page)

const found = { Markers: [] as Played[], Scopes: [] as Played[] }
for (let round = -1; round < ROUNDS; round++) {
  for (const panel of ["Markers", "Scopes"] as const) {
    await (await page.waitForSelector(`nav [aria-label="${panel}"]:not([aria-pressed="true"])`))!.click()
    await sleep(500)
    const played = await play(page)
    if (round >= 0) found[panel].push(played)
  }
}
for (const [panel, rounds] of Object.entries(found)) {
  // Other programs only take frames away, and only add work.
  const rate = Math.max(...rounds.map(({ rate }) => rate))
  const work = Math.min(...rounds.map(({ work }) => work))
  const name = panel === "Scopes" ? "with scopes" : "without"
  console.log(`${name.padEnd(12)} ${rate.toFixed(1)} frames a second, ${work.toFixed(2)} ms of work for each`)
}
await editor.close()
process.exit()

interface Played {
  /** Frames a second. */
  rate: number
  /** Milliseconds of the page's own thread for each frame. */
  work: number
}

async function play(page: Page): Promise<Played> {
  let rate = 0
  const worked = await time(async () => {
    rate = await page.evaluate(async (frames) => {
      const project = __pelmorEditor.project()!
      project.playback.setTime(0)
      project.playback.play()
      const start = performance.now()
      for (let i = 0; i < frames; i++) await new Promise(requestAnimationFrame)
      const seconds = (performance.now() - start) / 1000
      project.playback.pause()
      return frames / seconds
    }, FRAMES)
  })
  return { rate, work: worked / FRAMES }
}

// What the scopes cost a playing film: the frames that the window draws with and without them, and its page's work for
// each. Both take turns in one run. `node bench/run.mjs scopes`
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { CDPSession, Page } from "puppeteer-core"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { makeSampleFilm } from "../src/renderer/test-view/sample-film"

const ROUNDS = 5
const SECONDS = 4

const editor = await startTestEditor()
const film = join(editor.home, "film")
await makeSampleFilm(film)
await editor.projects.open(film)
const page = await editor.open()
await page.setViewport({ width: 1440, height: 900 })
await (await page.waitForSelector(".project-card"))!.click()
await page.waitForFunction(() => __pelmorEditor.project()?.duration())
const session = await page.createCDPSession()
await session.send("Performance.enable", { timeDomain: "threadTicks" })

const found = { Markers: [] as Played[], Scopes: [] as Played[] }
for (let round = -1; round < ROUNDS; round++) {
  for (const panel of ["Markers", "Scopes"] as const) {
    await (await page.waitForSelector(`nav [aria-label="${panel}"]:not([aria-pressed="true"])`))!.click()
    await sleep(500)
    const played = await play(page, session)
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

async function play(page: Page, session: CDPSession): Promise<Played> {
  const worked = async () => {
    const { metrics } = await session.send("Performance.getMetrics")
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000
  }
  const before = await worked()
  const { frames, seconds } = await page.evaluate(async (seconds) => {
    const project = __pelmorEditor.project()!
    project.setTime(0)
    project.play()
    const start = performance.now()
    let frames = 0
    while (performance.now() - start < seconds * 1000) {
      await new Promise(requestAnimationFrame)
      frames++
    }
    project.pause()
    return { frames, seconds: (performance.now() - start) / 1000 }
  }, SECONDS)
  return { rate: frames / seconds, work: ((await worked()) - before) / frames }
}

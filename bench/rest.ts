// How often the app wakes the processor while its window shows a film and nobody does anything: all of its threads and
// those of its browsers, a second. It runs the built app on Linux, on a display: `xvfb-run -a node bench/run.mjs rest`.
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { makeSampleFilm } from "../src/renderer/test-view/sample-film"
import { median } from "./measure"
import { wakeUps } from "./processes"
import { startApp } from "./running-app"

/** What opening a film brings about is over by then; a browser that starts tidies up for most of a minute. */
const SETTLES_MS = 60_000
const SECONDS = 5
/** Now and then a browser has a chore, which takes one of them. */
const ROUNDS = 12

const { client, home, pid, stop } = await startApp()
const dir = join(home, "film")
await makeSampleFilm(dir)
await client.callTool({ name: "open", arguments: { dir, show: true } })
await sleep(SETTLES_MS)

const rates: number[] = []
for (let round = 0; round < ROUNDS; round++) {
  const before = await wakeUps(pid)
  await sleep(SECONDS * 1000)
  const after = await wakeUps(pid)
  let woken = 0
  for (const [thread, count] of after) woken += count - (before.get(thread) ?? 0)
  rates.push(woken / SECONDS)
}
await stop()
console.log(`${median(rates).toFixed(0)} wake-ups a second at rest`)

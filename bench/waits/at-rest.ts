// How often the app wakes the processor, and how much memory it holds, while nobody does anything: with a film, a chat, a
// terminal that was typed in, and an index of the footage in which something was looked up a minute ago. Its models are still
// loaded then, here small ones in place of some 225 MB. It needs a display of its own, and Debian's xdotool for the hand on it.
import { execFile } from "node:child_process"
import { rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { promisify } from "node:util"
import { installSmallModels, smallModels } from "../../src/main/models/small-models"
import { makeSampleFilm } from "../../src/renderer/test-view/sample-film"
import { startApp } from "../apps/running-app"
import { median } from "../figures/measure"
import { memoryOf, wakeUps } from "../figures/processes"
import type { Wait } from "./wait"

/** What opening a film brings about is over by then; a browser that starts tidies up for most of a minute. */
const SETTLES_MS = 70_000
const SECONDS = 4
const ROUNDS = 6

const hand = async (...args: (string | number)[]) =>
  (await promisify(execFile)("xdotool", args.map(String))).stdout.trim().split("\n").at(-1)!

export async function atRest(): Promise<Wait> {
  const published = join(tmpdir(), `pelmor-bench-models-${process.pid}.json`)
  await writeFile(published, JSON.stringify(smallModels("http://127.0.0.1:9").published))
  process.env.PELMOR_MODELS = published
  const { client, home, pid, stop } = await startApp()
  delete process.env.PELMOR_MODELS
  await installSmallModels(join(home, "profile", "models"))
  const dir = join(home, "film")
  await makeSampleFilm(dir)
  await client.callTool({ name: "open", arguments: { dir, show: true } })
  await sleep(5000)
  const window = await hand("search", "--onlyvisible", "--name", ".")
  await hand("windowsize", "--sync", window, 1440, 900)
  await sleep(1000)
  // The tab of the terminal, beside that of the chat.
  await hand("mousemove", "--window", window, 1190, 50, "click", 1)
  await sleep(5000)
  await hand("type", "ls")
  for (const [name, more] of Object.entries({ footage_index: {}, footage_search: { query: "a blue sky" } })) {
    const { isError, content } = await client.callTool({ name, arguments: { projectId: "film", ...more } })
    if (isError) throw new Error(JSON.stringify(content))
  }
  await sleep(SETTLES_MS)

  const rates: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const before = await wakeUps(pid)
    await sleep(SECONDS * 1000)
    let woken = 0
    for (const [thread, count] of await wakeUps(pid)) woken += count - (before.get(thread) ?? 0)
    rates.push(woken / SECONDS)
  }
  const gigabytes = (await memoryOf(pid)) / 1e9
  await stop()
  await rm(published)
  return {
    what: "at rest with a film, a chat, a terminal and a footage index",
    reference: "a machine that does nothing else",
    measured: `${median(rates).toFixed(0)} wake-ups a second, ${gigabytes.toFixed(2)} GB`,
    asked: "20 wake-ups a second, 0.8 GB",
  }
}

// How often the app wakes the processor, and how much memory it holds, while nobody does anything: with a film, a chat and a
// terminal that was typed in. It needs a display of its own, and Debian's xdotool for the hand on it.
import { execFile } from "node:child_process"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { promisify } from "node:util"
import { makeSampleFilm } from "../../src/renderer/test-view/sample-film"
import { median } from "../measure"
import { memoryOf, wakeUps } from "../processes"
import { startApp } from "../running-app"
import type { Wait } from "./wait"

/** What opening a film brings about is over by then; a browser that starts tidies up for most of a minute. */
const SETTLES_MS = 90_000
const SECONDS = 5
const ROUNDS = 8

const hand = async (...args: (string | number)[]) =>
  (await promisify(execFile)("xdotool", args.map(String))).stdout.trim().split("\n").at(-1)!

export async function atRest(): Promise<Wait> {
  const { client, home, pid, stop } = await startApp()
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
  return {
    what: "at rest with a film, a chat and a terminal",
    reference: "a machine that does nothing else",
    measured: `${median(rates).toFixed(0)} wake-ups a second, ${gigabytes.toFixed(2)} GB`,
    asked: "20 wake-ups a second, 0.8 GB",
  }
}

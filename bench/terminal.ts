// Frames drawn while a film plays beside a terminal, alone and while a shell prints 100 MB into it, in turns: the best
// round of each counts. `node bench/run.mjs terminal`, on the built app.
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { makeFilm, play } from "./playing/film"

const SECONDS = 4
const ROUNDS = 2
const BYTES = 100_000_000

// The app says a lot about each build.
const print = console.log
console.log = console.warn = () => {}

const editor = await startTestEditor()
const film = await makeFilm(editor)
const line = "the quick brown fox builds a film out of \x1b[32m1234\x1b[0m parts and prints what it does\n"
await mkdir(join(editor.home, "out"))
await writeFile(join(editor.home, "out/log"), line.repeat(Math.ceil(BYTES / line.length)))
const { id } = await editor.projects.open(film)
const page = await editor.open(id)
await page.setViewport({ width: 1440, height: 900 })
await page.locator("aside[aria-label=Agent] [role=tab] ::-p-text(Terminal)").click()
await page.waitForFunction(() => /[#$]/.test(document.querySelector(".xterm-rows")?.textContent ?? ""))

const [alone, flooded, times]: [number[], number[], number[]] = [[], [], []]
for (let round = 0; round < ROUNDS; round++) {
  alone.push(await play(page, SECONDS))
  const startedMs = performance.now()
  await page.keyboard.type(`cat ~/out/log; echo end-$((${round} + 1))`)
  await page.keyboard.press("Enter")
  const shown = page
    .waitForFunction((end) => document.querySelector(".xterm-rows")!.textContent!.includes(end), {}, `end-${round + 1}`)
    .then(() => times.push(performance.now() - startedMs))
  flooded.push(await play(page, SECONDS))
  await shown
}
const [most, left] = [Math.max(...alone), Math.max(...flooded)]
print(`${most.toFixed(1)} frames/s drawn while playing, ${left.toFixed(1)} with 100 MB coming into the terminal`)
print(`its end on show after ${(Math.min(...times) / 1000).toFixed(1)} s`)
await editor.close()
process.exit()

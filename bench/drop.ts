// How long it takes from letting go of a clip to the picture of the build that has it, in films of several lengths, beside
// the code as it was before edits had a short way into the window. Both take turns, and the median of all drops counts.
import { execFile, execFileSync } from "node:child_process"
import { copyFile, mkdtemp, rm, symlink } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { promisify } from "node:util"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { writeLongTimeline } from "./long-timeline"
import { median } from "./measure"
import { openFilm, showHalfMinute } from "./open-film"

const BEFORE = "8e7b21a12e"
const SIZES = [100, 1000, 5000]
const ROUNDS = 2
/** Each moves another clip. */
const DROPS = 5

const run = promisify(execFile)

const [, , , only] = process.argv
if (only) {
  console.log(JSON.stringify(await dropTimes(Number(only))))
  process.exit()
}

const before = await mkdtemp(join(tmpdir(), "pelmor-before-"))
execFileSync("sh", ["-c", `git archive ${BEFORE} | tar x -C "${before}"`])
await symlink(resolve("node_modules"), join(before, "node_modules"))
for (const file of ["bench/drop.ts", "bench/open-film.ts"]) await copyFile(file, join(before, file))
await run("node", ["build.mjs"], { cwd: before })
for (const clips of SIZES) {
  const [now, then]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    for (const [times, cwd] of [
      [now, "."],
      [then, before],
    ] as const) {
      const { stdout } = await run("node", ["bench/run.mjs", "drop", `${clips}`], { cwd })
      times.push(...JSON.parse(stdout.trim().split("\n").at(-1)!))
    }
  }
  const share = median(now) / median(then)
  console.log(
    `${clips} clips: ${median(now).toFixed(0)} ms from drop to picture, ${median(then).toFixed(0)} ms before: ${share.toFixed(2)}`,
  )
}
await rm(before, { recursive: true, force: true })

async function dropTimes(clips: number): Promise<number[]> {
  const editor = await startTestEditor()
  const { id, dir } = await editor.projects.create("Film")
  await writeLongTimeline(dir, clips)
  const page = await editor.open()
  await openFilm(page, id)
  await showHalfMinute(page)
  const times: number[] = []
  for (let drop = 0; drop < DROPS; drop++) {
    times.push(await page.evaluate(dropClip, drop))
    await sleep(1500)
  }
  await editor.close()
  return times
}

/** Moves one of the clips in view on by a second; gives the milliseconds from letting go to the picture. */
async function dropClip(number: number): Promise<number> {
  const clips = [...document.querySelectorAll<HTMLElement>('[data-tip^="shot.mp4 "]')]
  const inView = clips.filter((clip) => clip.getBoundingClientRect().left > 400)
  const clip = inView[number]!
  const { left, top } = clip.getBoundingClientRect()
  const frame = () => new Promise(requestAnimationFrame)
  const send = (type: string, by: number) => {
    const place = { clientX: left + 20 + by, clientY: top + 8 }
    clip.dispatchEvent(new PointerEvent(type, { bubbles: true, ...place, button: 0, buttons: 1 }))
  }
  send("pointerdown", 0)
  for (const by of [10, 14, 17]) {
    send("pointermove", by)
    await frame()
  }
  const dropped = performance.now()
  send("pointerup", 17)
  const project = __pelmorEditor.project()!
  await new Promise<void>((built) => {
    const stop = project.build.onMounted(() => {
      stop()
      built()
    })
  })
  await frame()
  return performance.now() - dropped
}

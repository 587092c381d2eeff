// How long it takes from letting go of a clip to the picture of the build that has it, in films of several lengths:
// `node bench/run.mjs drop [clips]`, on the built app. The median of all drops counts.
import { setTimeout as sleep } from "node:timers/promises"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { median } from "./figures/measure"
import { writeLongTimeline } from "./films/long-timeline"
import { showHalfMinute } from "./films/show-half-minute"

/** Each moves another clip. */
const DROPS = 5

for (const clips of process.argv[3] ? [Number(process.argv[3])] : [100, 1000, 5000]) {
  const editor = await startTestEditor()
  const { id, dir } = await editor.projects.create("Film")
  await writeLongTimeline(dir, clips)
  const page = await editor.open(id)
  await showHalfMinute(page)
  const times: number[] = []
  for (let drop = 0; drop < DROPS; drop++) {
    times.push(await page.evaluate(dropClip, drop))
    await sleep(1500)
  }
  console.log(`${clips} clips: ${median(times).toFixed(0)} ms from drop to picture`)
  await editor.close()
}
process.exit()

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

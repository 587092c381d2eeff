// What the editor's page does for one frame while somebody drags an element on the Program monitor, in scenes of 20 and of
// 2,000 elements: with as much on screen at a time as in a film, and with all of them at once. `node bench/run.mjs monitor-drag`
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { median, threadTime } from "./figures/measure"

const FRAMES = 60
const ROUNDS = 5

const editor = await startTestEditor()
const costs = new Map<string, number>()
for (const [name, elements, atOnce] of [
  ["20 elements", 20, 20],
  ["2,000 elements, 20 at a time", 2000, 20],
  ["2,000 elements at once", 2000, 2000],
] as const) {
  const { id, dir } = await editor.projects.create(name)
  await writeFile(join(dir, "index.tsx"), film(elements, atOnce))
  const page = await editor.open(id)
  const rounds: number[] = []
  for (let round = 0; round < ROUNDS; round++) rounds.push(await dragCost(page))
  costs.set(name, median(rounds))
  console.log(`${name}: ${median(rounds).toFixed(2)} ms for a frame of a drag`)
  await page.close()
}
const [few, film2000, all] = [...costs.values()] as [number, number, number]
console.log(
  `2,000 elements take ${(film2000 / few).toFixed(1)} times as much as 20, all at once ${(all / few).toFixed(1)} times`,
)
await editor.close()
process.exit()

/** Elements side by side, so many of them on screen at any time. */
function film(elements: number, atOnce: number): string {
  const rects = Array.from({ length: elements }, (_, i) => {
    const place = i % atOnce
    const [x, y] = [20 + 46 * (place % 40), 20 + 20 * Math.floor(place / 40)]
    const start = 5 * Math.floor(i / atOnce)
    return `      <rect id="r${i}" x={${x}} y={${y}} width={40} height={16} fill="#${(100 + (i % 800)).toString()}" start={${start}} end={${start + 5}} />`
  })
  return `export default () => (
  <stage id="stage">
    <scene id="main" width={1920} height={1080} fps={30}>
${rects.join("\n")}
    </scene>
  </stage>
)
`
}

/** Milliseconds of the page's main thread for each frame. */
async function dragCost(page: Page): Promise<number> {
  const time = await threadTime(page)
  await page.evaluate(press)
  const cost = await time(() => page.evaluate(drag, FRAMES))
  // The next drag begins where this one did, which the monitor knows once it has drawn that.
  await page.evaluate(async () => {
    dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }))
    for (let i = 0; i < 2; i++) await new Promise(requestAnimationFrame)
  })
  return cost / FRAMES
}

function press(): void {
  const project = __pelmorEditor.project()!
  const canvas = project.canvas()!
  const { x, y, w, h } = canvas.bounds("index.tsx:r3")!
  const { left, top } = canvas.frame()!.getBoundingClientRect()
  const at = { clientX: left + x + w / 2, clientY: top + y + h / 2 }
  Object.assign(globalThis, { at })
  canvas.frame()!.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, button: 0, buttons: 1, ...at }))
}

async function drag(frames: number): Promise<void> {
  const left = () => __pelmorEditor.project()!.canvas()!.bounds("index.tsx:r3")!.x
  const before = left()
  const { at } = globalThis as unknown as { at: { clientX: number; clientY: number } }
  const frame = __pelmorEditor.project()!.canvas()!.frame()!
  for (let i = 0; i < frames; i++) {
    const to = { clientX: at.clientX + 10 + 3 * (i % 30), clientY: at.clientY + 10 + (i % 20) }
    frame.dispatchEvent(new PointerEvent("pointermove", { bubbles: true, buttons: 1, ...to }))
    await new Promise(requestAnimationFrame)
  }
  if (left() === before) throw new Error("Nothing was dragged.")
}

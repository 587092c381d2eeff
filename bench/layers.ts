// What the Layers panel costs the page in films of several lengths: to open it, to scroll it by a frame, and to pick a row.
// `node bench/run.mjs layers`, on the built app.
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { threadTime } from "./figures/measure"
import { writeLongTimeline } from "./films/long-timeline"

const FRAMES = 60

for (const elements of [100, 5_000]) {
  const editor = await startTestEditor()
  const { id, dir } = await editor.projects.create(`${elements} elements`)
  await writeLongTimeline(dir, elements)
  const page = await editor.open(id)
  await page.setViewport({ width: 1440, height: 900 })
  await page.click('[aria-label="History"]')
  await new Promise((later) => setTimeout(later, 3000))

  const measure = await threadTime(page)
  const open = await measure(() => page.click('[aria-label="Layers"]'))
  const scroll = await measure(() =>
    page.evaluate(async (frames) => {
      const list = document.querySelector('[role="tree"]')!
      for (let i = 0; i < frames; i++) {
        list.scrollTop += 40
        await new Promise(requestAnimationFrame)
      }
    }, FRAMES),
  )
  const pick = await measure(() => page.click('[role="treeitem"]:nth-child(12)'))
  const rows = await page.$$eval('[role="treeitem"]', ({ length }) => length)
  const ms = (value: number) => `${value.toFixed(1)} ms`
  console.log(
    `${elements} elements: ${rows} rows drawn, ${ms(open)} to open, ${ms(scroll / FRAMES)} a frame scrolled, ${ms(pick)} for a click`,
  )
  await editor.close()
}
process.exit()

// What the Project panel costs the page for a frame of scrolling, with libraries of several sizes in both of its views.
// `node bench/run.mjs library`, on the built app.
import { mkdir, stat, symlink, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { threadTime } from "./figures/measure"

const FRAMES = 60

const editor = await startTestEditor()
for (const files of [100, 10_000]) {
  const { id, dir } = await editor.projects.create(`${files} files`)
  await fillLibrary(dir, files)
  const page = await editor.open(id)
  await page.setViewport({ width: 1440, height: 900 })
  await page.waitForFunction(
    (id, files) => {
      const project = __pelmorEditor.project()
      return project?.id === id && project.libraries.own.assets().length === files
    },
    { timeout: 120_000 },
    id,
    files,
  )
  await page.keyboard.down("Shift")
  await page.keyboard.press("Digit1")
  await page.keyboard.up("Shift")

  const measure = await threadTime(page)
  const costs: string[] = []
  for (const view of ["List View", "Thumbnail View"]) {
    await page.click(`[aria-label="${view}"]`)
    const scroll = () => page.evaluate(scrollFiles, FRAMES)
    // Pictures and compiled code are there the second time.
    await scroll()
    await sleep(2000)
    costs.push(`${view} ${((await measure(scroll)) / FRAMES).toFixed(1)} ms`)
  }
  const search = await measure(() => page.type('[aria-label="Search the project"]', "clip 00"))
  console.log(`${files} files: ${costs.join(", ")} a frame scrolled; ${search.toFixed(0)} ms to type 7 letters`)
  await page.close()
}
await editor.close()
process.exit()

/** To and fro, so that a short list has as far to go. */
async function scrollFiles(frames: number): Promise<void> {
  const list = document.querySelector('[aria-label="Files"]')!
  for (let i = 0; i < frames; i++) {
    list.scrollTop += i % 20 < 10 ? 40 : -40
    await new Promise(requestAnimationFrame)
  }
}

/** Links to one film, with all on record that a first look would tell of them. */
async function fillLibrary(dir: string, files: number): Promise<void> {
  const film = join(editor.home, "clip.mp4")
  await ffmpeg(["-y", "-f", "lavfi", "-i", "testsrc=s=320x180:r=25:d=2", "-pix_fmt", "yuv420p", film])
  const { size, mtimeMs } = await stat(film)
  const probed = { duration: 2, width: 320, height: 180, fps: 25, codec: "h264" }
  const assets = Array.from({ length: files }, (_, i) => {
    const path = `clip ${String(i).padStart(5, "0")}.mp4`
    const id = i.toString(16).padStart(16, "0")
    return { id, path, source: film, kind: "video", state: "ready", size, mtime: Math.round(mtimeMs), probed }
  })
  const title = `<text id="title" end={3}>Title</text>`
  await writeFile(join(dir, "index.tsx"), `export default () => <stage><scene id="main">${title}</scene></stage>`)
  await mkdir(join(dir, "assets"), { recursive: true })
  await Promise.all(assets.map(({ path }) => symlink(film, join(dir, "assets", path))))
  await writeFile(join(dir, "assets.yml"), JSON.stringify({ version: 1, folders: [], assets }))
}

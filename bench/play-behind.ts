// Frames drawn while a film plays in the editor, alone and with an export behind it, in turns: the best round of each
// counts. `node bench/run.mjs play-behind`, on the built app.
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { cancelExport, exportScene } from "../src/main/export/export-scene"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { makeSampleFilm } from "../src/renderer/test-view/sample-film"
import { startHiddenApp } from "./hidden-app"

const SECONDS = 5
const ROUNDS = 3

// The app says a lot about each export.
const print = console.log
console.log = console.warn = () => {}

const editor = await startTestEditor()
const film = join(editor.home, "Film")
await makeSampleFilm(film)
await writeFile(
  join(film, "index.tsx"),
  `export default () => (
    <stage>
      <scene id="main" name="Main" width={1280} height={720} fps={25} active>
        <video src="shore.mp4" width={1280} height={720} />
        <text x={80} y={560} fontSize={64} color="white" end={10}>The long shore</text>
        <audio src="music.wav" end={10} />
      </scene>
    </stage>
  )`,
)
const { id } = await editor.projects.open(film)
const page = await editor.open(id)
await page.setViewport({ width: 1440, height: 900 })

// The app once more, with a hidden window of its own that draws exports.
const { app: exporter, stop } = await startHiddenApp(editor.home)
await exporter.services.projects.open(film)
const [alone, behind]: [number[], number[]] = [[], []]
for (let round = 0; round < ROUNDS; round++) {
  alone.push(await play(page))
  const job = await exportScene(exporter.services, film, "main", "film.mp4", { replace: true })
  while (job.framesDone === 0) await new Promise((later) => setTimeout(later, 100))
  behind.push(await play(page))
  cancelExport(exporter.services, job.id)
  await job.finished.catch(() => {})
}
const [most, left] = [Math.max(...alone), Math.max(...behind)]
print(`${most.toFixed(1)} frames/s drawn while playing, ${left.toFixed(1)} with an export behind it`)
await stop()
await editor.close()
process.exit()

/** How many frames of the film came to the screen each second. */
function play(page: Page): Promise<number> {
  return page.evaluate(async (seconds) => {
    const project = __pelmorEditor.project()!
    project.setTime(0)
    project.play()
    const drawn = new Set<number>()
    const end = performance.now() + 1000 * seconds
    while (performance.now() < end) {
      await new Promise(requestAnimationFrame)
      drawn.add(Math.floor(project.time() * project.fps()))
    }
    project.pause()
    return drawn.size / seconds
  }, SECONDS)
}

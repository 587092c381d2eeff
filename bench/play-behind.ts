// Frames drawn while a film plays in the editor, alone and with an export behind it, in turns: the best round of each
// counts. `node bench/run.mjs play-behind`, on the built app.
import { cancelExport, exportScene } from "../src/main/export/export-scene"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { startHiddenApp } from "./apps/hidden-app"
import { makeFilm, play } from "./playing/film"

const SECONDS = 5
const ROUNDS = 3

// The app says a lot about each export.
const print = console.log
console.log = console.warn = () => {}

const editor = await startTestEditor()
const film = await makeFilm(editor)
const { id } = await editor.projects.open(film)
const page = await editor.open(id)
await page.setViewport({ width: 1440, height: 900 })

// The app once more, with a hidden window of its own that draws exports.
const { app: exporter, stop } = await startHiddenApp(editor.home)
await exporter.services.projects.open(film)
const [alone, behind]: [number[], number[]] = [[], []]
for (let round = 0; round < ROUNDS; round++) {
  alone.push(await play(page, SECONDS))
  const job = await exportScene(exporter.services, film, "main", "film.mp4", { replace: true })
  while (job.framesDone === 0) await new Promise((later) => setTimeout(later, 100))
  behind.push(await play(page, SECONDS))
  cancelExport(exporter.services, job.id)
  await job.finished.catch(() => {})
}
const [most, left] = [Math.max(...alone), Math.max(...behind)]
print(`${most.toFixed(1)} frames/s drawn while playing, ${left.toFixed(1)} with an export behind it`)
await stop()
await editor.close()
process.exit()

// How long the window takes until the Projects page shows the first films with their pictures, and the main process to
// list them, with 10 and with 1,000 projects: `node bench/run.mjs projects-page`
import { copyFile, mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { ffmpeg } from "../src/main/media/ffmpeg"
import type { ProjectRecord } from "../src/main/registry/registry"
import { startTestEditor, type TestEditor } from "../src/renderer/editor/window/test-editor"

const ROUNDS = 15

const sizes = [10, 1_000]
const editors = await Promise.all(sizes.map(editorWith))
const figures = sizes.map(() => ({ opened: [] as number[], listed: [] as number[] }))
// They take turns, and the best round of each counts: others may use the machine, too.
for (let round = 0; round < ROUNDS; round++) {
  const turns = [...editors.entries()]
  for (const [i, editor] of round % 2 ? turns : turns.reverse()) {
    const page = await editor.open()
    await page.waitForFunction(isShown, { polling: "raf" })
    figures[i]!.opened.push(await page.evaluate(() => performance.now()))
    const start = performance.now()
    await editor.projects.list()
    figures[i]!.listed.push(performance.now() - start)
    await page.close()
  }
}
for (const [i, { opened, listed }] of figures.entries()) {
  console.log(
    `${sizes[i]} projects: open in ${Math.min(...opened).toFixed(0)} ms, listed in ${Math.min(...listed).toFixed(1)} ms`,
  )
}
const [few, many] = figures.map(({ opened }) => Math.min(...opened)) as [number, number]
console.log(`With a hundred times as many it takes ${(many / few).toFixed(2)} times as long.`)
for (const editor of editors) await editor.close()
process.exit()

/** The films in view have their pictures. */
function isShown(): boolean {
  const pictures = [...document.querySelectorAll<HTMLImageElement>("[role=listitem] img")]
  return pictures.length >= 8 && pictures.every(({ complete, naturalWidth }) => complete && naturalWidth > 0)
}

async function editorWith(count: number): Promise<TestEditor> {
  const editor = await startTestEditor()
  const { home, projects } = editor
  await mkdir(join(home, "posters"), { recursive: true })
  const poster = join(home, "poster.jpg")
  await ffmpeg(["-f", "lavfi", "-i", "testsrc2=s=320x180", "-frames:v", "1", poster])
  const records = projects.records as ProjectRecord[]
  for (let i = 0; i < count; i++) {
    const [id, name] = [`film${i}`, `Film ${i}`]
    const dir = join(home, "films", name)
    await mkdir(dir, { recursive: true })
    const plan = { stage: "editing", publishAt: `2027-01-${10 + (i % 20)}` }
    await writeFile(join(dir, "package.json"), JSON.stringify({ projectId: id, displayName: name, plan }))
    await copyFile(poster, join(home, "posters", `${id}.jpg`))
    const summary = { width: 1920, height: 1080, fps: 25, duration: 60 + i }
    records.push({ id, dir, name, openedAt: i + 1, workspace: projects.workspaceOf()!.id, summary })
  }
  // The app reads all of them while its window starts.
  await projects.list()
  return editor
}

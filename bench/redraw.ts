// From a saved source file to the redrawn picture in the editor's window, beside the compile alone, in projects of 40
// files. Build the app first: `node build.mjs`.
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { CompileResult } from "../src/main/compiler/compile"
import { startTestEditor } from "../src/renderer/editor/window/test-editor"
import { median } from "./figures/measure"
import { writeLongProject } from "./films/long-project"

const ROUNDS = 15

const editor = await startTestEditor()
const { projects } = editor
for (const elements of [400, 3000]) {
  const { id, dir } = await projects.create(`${elements} elements`)
  await writeLongProject(dir, elements)
  await measure(`${elements} elements`, id, join(dir, "index.tsx"))
}
await editor.close()
process.exit()

/** Changes one colour again and again while the project is open. */
async function measure(name: string, id: string, file: string): Promise<void> {
  const page = await editor.open(id)
  // Its ids are written by now.
  const source = await readFile(file, "utf8")

  const [redraws, compiles]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    // Whoever saves has let the window come to rest since the last time.
    await sleep(1000)
    const color = `#8040${(16 + round).toString(16)}`
    const built = new Promise<CompileResult>((resolve) => projects.once("compiled", (_id, result) => resolve(result!)))
    const drawn = page.evaluate(untilDrawn, color)
    const saved = performance.timeOrigin + performance.now()
    await writeFile(file, source.replace("active", `fill="${color}" active`))
    redraws.push((await drawn) - saved)
    compiles.push((await built).ms)
  }
  await page.close()
  const [redraw, compile] = [median(redraws), median(compiles)]
  const figures = `saved to redrawn ${redraw.toFixed(0)} ms, compile ${compile.toFixed(0)} ms`
  console.log(`${name}: ${figures}, ${(redraw - compile).toFixed(0)} ms more`)
}

/** Resolves with the time at which the first frame with that colour is drawn. */
function untilDrawn(color: string): Promise<number> {
  const { prototype } = CanvasRenderingContext2D
  const { fill } = prototype
  return new Promise((resolve) => {
    prototype.fill = function (this: CanvasRenderingContext2D, ...how: unknown[]) {
      Reflect.apply(fill, this, how)
      if (this.fillStyle !== color) return
      prototype.fill = fill
      // By then the rest of the frame is drawn, too.
      setTimeout(() => resolve(performance.timeOrigin + performance.now()))
    }
  })
}

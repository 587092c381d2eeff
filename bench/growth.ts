// What films of 100, 1,000 and 5,000 clips in one file cost: to open them, to compile a change of one value, to go to
// another second, and to check them. Each should grow no faster than the film. It runs the built app: `node build.mjs`
// comes first.
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { startHiddenApp } from "./apps/hidden-app"
import { timed } from "./figures/measure"

const ROUNDS = 5
const SIZES = [100, 1000, 5000]

// The app says a lot about each project.
const print = console.log
console.log = console.warn = () => {}

const folder = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
const { app, stop } = await startHiddenApp(folder)
const { projects } = app.services

const film = join(folder, "a.mp4")
await ffmpeg(["-f", "lavfi", "-i", "testsrc2=s=320x180:r=30:d=4", "-pix_fmt", "yuv420p", film])
await app.workerCalls.call("fonts")
for (const clips of SIZES) {
  const dir = join(folder, `film-${clips}`)
  await mkdir(dir)
  await writeFile(join(dir, "a.mp4"), await readFile(film))
  const write = (volume: number) => writeFile(join(dir, "index.tsx"), filmOf(clips, volume))
  await write(0)
  let id = ""
  const open = await timed(async () => {
    id = (await projects.open(dir)).id
    await projects.compile(id)
  })
  const ask = (method: string, order: object) => app.workerCalls.call(method, { projectId: id, id: "main", ...order })
  const compile = await best(async (round) => {
    await write(round + 1)
    return timed(() => projects.compile(id, true))
  })
  const check = await best(() => timed(() => ask("check", {})))
  // Two captures differ by the moments that one has more.
  const moments = Array.from({ length: 11 }, (_, i) => (i * clips) / 11)
  const seek = await best(async () => {
    const one = await timed(() => ask("capture", { times: moments.slice(0, 1), separate: true }))
    return ((await timed(() => ask("capture", { times: moments, separate: true }))) - one) / 10
  })
  const ms = (name: string, value: number) => `${name} ${value.toFixed(0)} ms`
  print(
    `${String(clips).padStart(5)} clips: ${ms("open", open)}, ${ms("compile", compile)}, ${ms("seek", seek)}, ${ms("check", check)}`,
  )
}

await stop()
await rm(folder, { recursive: true, force: true })

async function best(measure: (round: number) => Promise<number>): Promise<number> {
  let least = Number.POSITIVE_INFINITY
  for (let round = 0; round < ROUNDS; round++) least = Math.min(least, await measure(round))
  return least
}

/** Each tenth clip is faded in by code. */
function filmOf(clips: number, volume: number): string {
  const fade = (i: number) => (i % 10 === 0 ? ` opacity={Math.min(1, time() - ${i})}` : "")
  const clip = (i: number) =>
    `<video id="v${i}" src="a.mp4" start={${i}} end={${i + 1}} sourceIn={${i % 3}}${fade(i)} />`
  const lines = Array.from({ length: clips }, (_, i) => clip(i)).join("\n")
  return `import { useTicker } from "@pelmor/jsx"
export default () => {
  const { time } = useTicker()
  return <stage id="stage"><scene id="main" width={1280} height={720} volume={${-volume}}>\n${lines}\n</scene></stage>
}\n`
}

// What compiling costs in a project of 40 files and 3,000 elements: the first time and after a change of one line,
// beside a plain bundle of the same files. The main process must stay free meanwhile. Then the same change in films that
// stand in one file: it should cost no more than in proportion to their length.
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { monitorEventLoopDelay } from "node:perf_hooks"
import * as esbuild from "esbuild"
import { compileProject } from "../src/main/compiler/compile"
import { median, timed } from "./figures/measure"
import { writeLongProject } from "./films/long-project"

const ROUNDS = 30

const root = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
const changedFile = join(root, "part-20.tsx")
await writeLongProject(root, 3000)

const delay = monitorEventLoopDelay({ resolution: 1 })
delay.enable()
console.log(`first compile: ${(await timed(compile)).toFixed(0)} ms, ids included`)
delay.disable()
console.log(`longest pause of the main process meanwhile: ${(delay.max / 1e6).toFixed(0)} ms`)

const source = await readFile(changedFile, "utf8")
await compare("a new value", (round) => source.replace("width={320}", `width={${321 + round}}`))
await compare("a new element", (round) => source.replace("</group>", `${"<rect />".repeat(round + 1)}</group>`))
for (const clips of [100, 1000, 5000]) {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await writeFile(join(root, "index.tsx"), filmOf(clips, round))
    times.push(await timed(compile))
  }
  console.log(`a new value in a film of ${clips} clips in one file: ${median(times).toFixed(1)} ms`)
}
await esbuild.stop()
await rm(root, { recursive: true })

function filmOf(clips: number, volume: number): string {
  const clip = (i: number) => `<video id="v${i}" src="a.mp4" start={${2 * i}} end={${2 * i + 2}} sourceIn={${i}} />`
  const lines = Array.from({ length: clips }, (_, i) => clip(i)).join("\n")
  return `export default () => <stage id="stage"><scene id="main" volume={${-volume}}>\n${lines}\n</scene></stage>\n`
}

async function compare(change: string, changed: (round: number) => string): Promise<void> {
  const [plain, compiled]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    plain.push(await timed(plainBundle))
    await writeFile(changedFile, changed(round))
    compiled.push(await timed(compile))
  }
  const [one, other] = [median(plain), median(compiled)]
  const times = (other / one).toFixed(1)
  console.log(`${change} in one line: ${other.toFixed(1)} ms, ${times} times a plain bundle (${one.toFixed(1)} ms)`)
}

async function compile(): Promise<void> {
  const { ok, error } = await compileProject(root)
  if (!ok) throw new Error(error)
}

function plainBundle() {
  return esbuild.build({
    absWorkingDir: root,
    entryPoints: ["index.tsx"],
    bundle: true,
    write: false,
    format: "cjs",
    jsx: "preserve",
    external: ["@pelmor/jsx"],
  })
}

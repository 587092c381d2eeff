// What versions of a project with 500 text files cost, and how long one of them ever holds up the main process.
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { monitorEventLoopDelay } from "node:perf_hooks"
import { readTracked } from "../src/main/projects/source/tracked-files"
import { Repo } from "../src/main/versions/history/repo"
import { median, timed } from "./figures/measure"

const FILES = 500
const ROUNDS = 9

const dir = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
const text = (seed: number) =>
  Array.from({ length: 200 }, (_, line) => `<rect id="r${line}" x={${(seed * 7919 + line * 104729) % 9973}} />`).join(
    "\n",
  )
for (let n = 0; n < FILES; n++) {
  // 25 folders with 20 files each; shot 27 goes to part-2.
  await mkdir(join(dir, `scenes/part-${n % 25}`), { recursive: true })
  await writeFile(join(dir, `scenes/part-${n % 25}/shot-${n}.tsx`), text(n))
}
const repo = new Repo(dir)
await repo.ensure()

console.log(`versions of ${FILES} files       median ms   longest block ms`)
await measure("reading the files", () => readTracked(dir))
// From the second round on, the history is deleted and set up anew, or there would be nothing left
// to save. Both are part of the time.
await measure("the first version", async (round) => {
  if (round > 0) await rm(repo.gitdir, { recursive: true })
  await repo.ensure()
  return save()
})
await measure("one file changed", async (round) => {
  // Seeds from 1000 up were not used for the files above, and differ by round, so each round has a
  // real change to save.
  await writeFile(join(dir, "scenes/part-0/shot-0.tsx"), text(1000 + round))
  return save()
})
await measure("nothing changed", save)
// Needs the versions saved by the measurements before it; on an empty history there would be no
// head to read.
await measure("reading a version back", async () => repo.filesOf((await repo.head())!))
await measure("listing 200 versions", () => repo.log({ limit: 200 }))
await rm(dir, { recursive: true })

async function save() {
  // Reading the files is part of each save, so the first row tells how much of the later ones it
  // takes.
  return repo.save(await readTracked(dir), { title: "Saved", kind: "auto" })
}

async function measure(name: string, work: (round: number) => Promise<unknown>): Promise<void> {
  const times: number[] = []
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await timed(() => work(round)))
  }
  delay.disable()
  // The median is of single rounds, but the block is the longest in all nine, given in
  // nanoseconds.
  console.log(
    `${name.padEnd(26)} ${median(times).toFixed(0).padStart(10)} ${(delay.max / 1e6).toFixed(0).padStart(18)}`,
  )
}

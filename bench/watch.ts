// What it costs to watch a project that has thousands of packages installed, and the time from a save to its build.
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { CompileResult } from "../src/main/compiler/compile"
import { Projects } from "../src/main/projects/projects"
import { Workspaces } from "../src/main/workspaces/workspaces"
import { median } from "./figures/measure"

/**
 * Measures three projects in turn, with 0, 1000 and 10,000 packages, in a temporary home that is
 * removed at the end. Each is created, filled, compiled once and then watched; the count of
 * watched folders tells when watching has settled. Only then do 15 saves follow, each timed up to
 * the "compiled" event that `projects` sends.
 */
const home = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
process.env.HOME = home
const projects = new Projects({
  workspaces: new Workspaces(home),
  docsDir: home,
  jsxTypesDir: home,
  trash: async () => {},
})
await projects.load()

console.log("packages  watching starts in  folders watched  save to build  (median of 15)")
for (const packages of [0, 1000, 10_000]) {
  const { id, dir } = await projects.create(`With ${packages} packages`)
  for (let n = 0; n < packages; n++) {
    await mkdir(join(dir, "node_modules", `package-${n}`, "dist"), { recursive: true })
    await writeFile(join(dir, "node_modules", `package-${n}`, "dist", "index.js"), "")
  }
  for (let n = 0; n < 50; n++) await mkdir(join(dir, "assets", `day-${n}`))
  await projects.compile(id)

  const started = performance.now()
  projects.watch(id)
  let folders = await watchedFolders()
  // Counts until the number no longer grows: 40, 52, 52 takes three readings. The last one, which
  // only confirms, is part of the measured time.
  for (let before = -1; folders > before; folders = await watchedFolders()) before = folders
  const ready = performance.now() - started

  const source = await readFile(join(dir, "index.tsx"), "utf8")
  const times: number[] = []
  for (let round = 0; round < 15; round++) {
    // Listens before the file is written, so that a quick build can't be missed.
    const built = new Promise<CompileResult>((resolve) => projects.once("compiled", (_id, result) => resolve(result!)))
    const saved = performance.now()
    await writeFile(join(dir, "index.tsx"), `${source}// ${round}\n`)
    const { ms } = await built
    // The build's own time is taken off: 180 ms since the save with 120 ms reported leaves 60.
    times.push(performance.now() - saved - ms)
    await sleep(20)
  }
  projects.close(id)
  console.log(
    `${String(packages).padStart(8)}  ${ready.toFixed(0).padStart(16)} ms  ${String(folders).padStart(15)}  ${median(times).toFixed(0).padStart(10)} ms`,
  )
}
await rm(home, { recursive: true })
process.exit()

/** How many folders the kernel watches for this process; Linux alone tells. */
async function watchedFolders(): Promise<number> {
  const files = await readdir("/proc/self/fdinfo").catch(() => [])
  const texts = await Promise.all(files.map((file) => readFile(`/proc/self/fdinfo/${file}`, "utf8").catch(() => "")))
  // Three entries cut the text into four parts, hence the 1 less. Files that can't be read count
  // as empty.
  return texts.join("").split("inotify wd").length - 1
}

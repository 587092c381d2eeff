/*
 * Runs a script that keeps replacing and ingesting twenty clips, kills it within about 150 ms of
 * its start, and examines the folder, twenty times over the same one. Each round checks that the
 * clips can be read and that bytes stored earlier still lie unchanged under their ids. A last
 * ingest without a kill then has to finish what was cut short.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { lstat, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { build } from "esbuild"
import { expect, onTestFinished, test } from "vitest"
import { ingest } from "./ingest"
import { storedFiles } from "./store"

// A plain process keeps one clip after another, and new bytes come to the same paths all the time.
const WORK = `
import { renameSync, writeFileSync } from "node:fs"
import { ingest } from "./ingest"
const [dir, round] = process.argv.slice(2)
console.log("ready")
for (let take = 0; ; take++) {
  for (let clip = 0; clip < 20; clip++) {
    writeFileSync(dir + "/new.mov", clip + ":" + round + "." + take)
    renameSync(dir + "/new.mov", dir + "/assets/" + clip + ".mov")
  }
  await ingest(dir, { quietMs: 0 })
}
`

test("a clip is online, and its stored bytes are its own, at whatever moment the app ends", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-crash-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  const work = join(dir, "work.mjs")
  await build({
    stdin: { contents: WORK, resolveDir: import.meta.dirname, loader: "ts" },
    bundle: true,
    platform: "node",
    format: "esm",
    outfile: work,
  })
  await mkdir(join(dir, "assets"))
  const clips = Array.from({ length: 20 }, (_, clip) => join(dir, "assets", `${clip}.mov`))
  // Gives each clip bytes of its own first, since a kill may come before the script has replaced
  // any.
  for (const [clip, path] of clips.entries()) await writeFile(path, `${clip}:`)

  const seen = new Map<string, string>()
  for (let round = 0; round < 20; round++) {
    const child = spawn(process.execPath, [work, dir, `${round}`], { stdio: ["ignore", "pipe", "inherit"] })
    // The line comes once the script's imports are loaded, so the random wait measures work and
    // not startup.
    await once(child.stdout, "data")
    await sleep(Math.random() * 150)
    child.kill("SIGKILL")
    await once(child, "exit")

    // Which take survives depends on the kill: for clip 4, both `4:` and `4:2.17` pass.
    for (const [clip, path] of clips.entries()) expect(await readFile(path, "utf8")).toMatch(new RegExp(`^${clip}:`))
    // Nothing that was ever stored is another file's now, or changed.
    const stored = await storedFiles(dir)
    for (const [id, path] of stored) {
      const text = await readFile(path, "utf8")
      expect(seen.get(id) ?? text).toBe(text)
      seen.set(id, text)
    }
    expect([...seen.keys()].every((id) => stored.has(id))).toBe(true)
  }
  await ingest(dir, { quietMs: 0 })
  for (const path of clips) expect((await lstat(path)).isSymbolicLink()).toBe(true)
  // The mask 0o222 covers the write bits of owner, group and others, so a mode of 0o444 gives 0.
  for (const path of (await storedFiles(dir)).values()) expect((await lstat(path)).mode & 0o222).toBe(0)
  expect(await readdir(join(dir, "assets"))).toHaveLength(clips.length)
  // More ids than clips means that later takes were stored too, beside the earlier ones.
  expect(seen.size).toBeGreaterThan(clips.length)
})

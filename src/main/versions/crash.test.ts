/*
 * Kills a busy child process at random moments and checks what it leaves on disk. The script in
 * `WORK` is bundled once, then each round runs it on the same project folder, so a round starts
 * from whatever the last kill left. After each kill the parent reads clips, stored files and
 * versions. One undisturbed ingest at the end has to bring the folder to its finished form.
 */
import { execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import { lstat, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { build } from "esbuild"
import { expect, onTestFinished, test } from "vitest"
import { ingest } from "../library/footage-store/ingest"
import { storedFiles } from "../library/footage-store/store"
import { Repo } from "./history/repo"

// A plain process keeps clips and saves versions, while new bytes come to the same paths all the time. It ends with the
// test run, also where that is stopped.
const WORK = `
import { renameSync, writeFileSync } from "node:fs"
import { ingest } from "../library/footage-store/ingest"
import { Repo } from "./history/repo"
import { readTracked } from "../projects/source/tracked-files"
const [dir, round] = process.argv.slice(2)
async function keepClips() {
  for (let take = 0; ; take++) {
    for (let clip = 0; clip < 10; clip++) {
      writeFileSync(dir + "/new.mov", clip + ":" + round + "." + take)
      renameSync(dir + "/new.mov", dir + "/assets/" + clip + ".mov")
    }
    await ingest(dir, { quietMs: 0 })
  }
}
async function saveVersions() {
  for (let take = 0; ; take++) {
    for (let text = 0; text < 10; text++) writeFileSync(dir + "/" + text + ".md", text + round + "." + take)
    const repo = new Repo(dir)
    await repo.ensure()
    await repo.save(await readTracked(dir), { title: "Take " + take, kind: "auto" })
  }
}
process.stdin.on("end", () => process.exit()).resume()
console.log("ready")
await Promise.all([keepClips(), saveVersions()])
`

test("clips are online, stored bytes untouched and versions whole at whatever moment the app ends", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-crash-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  await mkdir(join(dir, "assets"))
  const clips = Array.from({ length: 10 }, (_, clip) => join(dir, "assets", `${clip}.mov`))
  for (const [clip, path] of clips.entries()) await writeFile(path, `${clip}:`)
  // The bundle leaves packages external, and Node looks for them from the script's own folder
  // upwards, so it has to lie in here and not in the temp folder.
  const work = join(process.cwd(), "node_modules", `.versions-crash-${process.pid}.mjs`)
  onTestFinished(() => rm(work))
  const stdin = { contents: WORK, resolveDir: import.meta.dirname, loader: "ts" } as const
  await build({ stdin, bundle: true, platform: "node", format: "esm", packages: "external", outfile: work })

  const seen = new Map<string, string>()
  let saved = 0
  // Goes on past 15 rounds until there are three versions and 15 stored ids, or the checks below
  // might have had almost nothing to look at.
  for (let round = 0; round < 15 || saved < 3 || seen.size < 15; round++) {
    // The script exits when its stdin ends, which also happens when this process dies.
    const child = spawn(process.execPath, [work, dir, `${round}`], { stdio: ["pipe", "pipe", "inherit"] })
    await once(child.stdout, "data")
    // Later with every round, so that a busy machine gets to its first versions, too.
    await sleep(Math.random() * (200 + 20 * round))
    child.kill("SIGKILL")
    await once(child, "exit")

    for (const [clip, path] of clips.entries()) expect(await readFile(path, "utf8")).toMatch(new RegExp(`^${clip}:`))
    const stored = await storedFiles(dir)
    for (const [id, path] of stored) {
      const text = await readFile(path, "utf8")
      // An id seen for the first time is compared with itself, so this tests only ids from earlier
      // rounds.
      expect(seen.get(id) ?? text).toBe(text)
      seen.set(id, text)
    }
    expect([...seen.keys()].every((id) => stored.has(id))).toBe(true)

    const repo = new Repo(dir)
    expect(await repo.ensure()).toBeNull()
    saved = (await repo.log()).length
    // The script writes all ten `.md` files before it saves, so a version with fewer would be a
    // torn one.
    if (saved > 0) expect((await repo.filesOf((await repo.head())!)).size).toBe(10)
  }
  await ingest(dir, { quietMs: 0 })
  for (const path of clips) expect((await lstat(path)).isSymbolicLink()).toBe(true)
  for (const path of (await storedFiles(dir)).values()) expect((await lstat(path)).mode & 0o222).toBe(0)
  expect(await readdir(join(dir, "assets"))).toHaveLength(clips.length)
  // Git walks all that the refs reach, and a failing exit code makes this call throw.
  execFileSync("git", ["--git-dir", join(dir, ".pelmor/versions"), "rev-list", "--objects", "--all"])
})

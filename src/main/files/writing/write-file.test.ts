import { execFile, spawnSync } from "node:child_process"
import { existsSync } from "node:fs"
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, stat, utimes, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, join } from "node:path"
import { promisify } from "node:util"
import { build } from "esbuild"
import { afterEach, beforeEach, describe, expect, test } from "vitest"
import { removeStaleTemps, tempPath, writeFileAtomic } from "./write-file"

let folder: string
const at = (path: string) => join(folder, path)
const text = (path: string) => readFile(at(path), "utf8")

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-files-"))
})
afterEach(() => rm(folder, { recursive: true }))

describe("one file", () => {
  test("is written into folders that did not exist, and keeps the permissions of the one it replaces", async () => {
    await writeFileAtomic(at("a/b/run.sh"), "one")
    const fresh = (await stat(at("a/b/run.sh"))).mode
    await chmod(at("a/b/run.sh"), 0o750)
    await writeFileAtomic(at("a/b/run.sh"), Buffer.from("two"))
    expect(await text("a/b/run.sh")).toBe("two")
    expect((await stat(at("a/b/run.sh"))).mode & 0o777).toBe(0o750)
    expect(fresh & 0o111).toBe(0)
    expect(await readdir(at("a/b"))).toEqual(["run.sh"])
  })

  test("that cannot land leaves nothing behind", async () => {
    await mkdir(at("taken/by/a folder"), { recursive: true })
    await expect(writeFileAtomic(at("taken"), "text")).rejects.toMatchObject({ code: /EISDIR|ENOTEMPTY|EEXIST/ })
    expect(await readdir(folder)).toEqual(["taken"])
  })

  test("is whole at every moment, whoever else writes it", async () => {
    const writer = at("writer.mjs")
    await build({
      stdin: {
        contents: `
          import { writeFileAtomic } from "./write-file"
          const [path, letter] = process.argv.slice(2)
          for (let n = 1; n <= 40; n++) await writeFileAtomic(path, letter.repeat(n * 20_000))`,
        resolveDir: import.meta.dirname,
      },
      bundle: true,
      platform: "node",
      format: "esm",
      outfile: writer,
    })
    await mkdir(at("shared"))
    const run = promisify(execFile)
    const writers = Promise.all([..."abcd"].map((letter) => run(process.execPath, [writer, at("shared/file"), letter])))
    let ended = false
    writers.finally(() => {
      ended = true
    })
    const seen = new Set<string>()
    while (!ended) {
      const now = await text("shared/file").catch(() => "")
      expect(now.length % 20_000).toBe(0)
      expect(now).toBe((now[0] ?? "").repeat(now.length))
      seen.add(now.slice(0, 1))
    }
    await writers
    expect(seen.size).toBeGreaterThan(1)
    expect(await readdir(at("shared"))).toEqual(["file"])
  })
})

test("a sweep removes what ended processes left, in this folder only", async () => {
  const { pid: ended } = spawnSync(process.execPath, ["--version"])
  const temp = (name: string, pid = ended) =>
    basename(tempPath(at(`nowhere/${name}`))).replace(`-${process.pid}-`, `-${pid}-`)
  const left = temp("package.json")
  const ofAnother = temp("copy").replace(/[0-9a-f]{8}(?=-)/, "0a1b2c3d")
  const forgotten = ofAnother.replace("copy", "forgotten")
  const kept = [temp("a", process.pid), temp("a", 1), ofAnother, `.dstmp-a.${ended}`, `a.${ended}-1`, "sub"]
  await mkdir(at("sub"))
  for (const name of [left, forgotten, ...kept.slice(0, -1), `sub/${left}`]) await writeFile(at(name), "")
  await utimes(at(forgotten), 1, 1)
  await removeStaleTemps(folder)
  expect((await readdir(folder)).sort()).toEqual(kept.sort())
  expect(existsSync(at(`sub/${left}`))).toBe(true)
  await removeStaleTemps(at("nowhere"))

  await writeFile(at(left), "")
  await writeFileAtomic(at("package.json"), "{}")
  // The first write in a folder sweeps it.
  await expect.poll(() => existsSync(at(left))).toBe(false)
})

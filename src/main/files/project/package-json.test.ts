/*
 * Checks that changes to a `package.json` are neither lost nor written over somebody else's, and
 * that a broken or missing file is left alone. Each test has its own folder, and other programs
 * are played by plain writes to the file at a chosen moment.
 */
import { writeFileSync } from "node:fs"
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { guardHome } from "../paths"
import { onPackageWrite, readPackageJson, updatePackageJson } from "./package-json"

let folder: string
let file: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-package-"))
  file = join(folder, "package.json")
})
afterEach(() => rm(folder, { recursive: true }))

test("a package.json takes every change made at once, and keeps the order of its keys", async () => {
  await writeFile(file, '{"zebra":1,"count":0,"apple":{"theirs":true}}')
  const told: unknown[] = []
  const stop = onPackageWrite((path, text) => told.push([path, text]))
  // Each call adds one to the count it is handed. Had two of them started from the same text, the
  // end would be below 3.
  const count = () =>
    updatePackageJson(folder, (pkg) => {
      pkg.count = (pkg.count as number) + 1
    })
  const [, , last] = await Promise.all([count(), count(), count()])
  // A change that returns `false` writes nothing: the result has no `text`, and the listener is
  // still told only three times.
  const idle = await updatePackageJson(folder, () => false)
  stop()
  const text = '{\n  "zebra": 1,\n  "count": 3,\n  "apple": {\n    "theirs": true\n  }\n}\n'
  expect(await readFile(file, "utf8")).toBe(text)
  expect(last).toEqual({ pkg: JSON.parse(text), text })
  expect(told).toHaveLength(3)
  expect(told[2]).toEqual([file, text])
  expect(idle).toEqual({ pkg: JSON.parse(text) })
})

test("a package.json that somebody has emptied to write it anew is not taken for an empty one", async () => {
  await writeFile(file, "")
  // Left running, so that the timer can fill the empty file meanwhile. The change must then land
  // on `theirs` and not on an empty object.
  const updated = updatePackageJson(folder, (pkg) => Object.assign(pkg, { ours: 1 }))
  setTimeout(() => writeFileSync(file, '{"theirs":1}'), 50)
  expect((await updated).pkg).toEqual({ theirs: 1, ours: 1 })
})

test("what a package manager saves meanwhile stays", async () => {
  await writeFile(file, '{"name":"trip"}')
  // The change runs again when the file was saved under it. The flag lets the outside write happen
  // once, or each new run would meet another one.
  let isInstalled = false
  await updatePackageJson(folder, (pkg) => {
    // Written synchronously inside the change, thus after the text was read and before the result
    // is saved.
    if (!isInstalled) writeFileSync(file, '{"name":"trip","dependencies":{"three":"1"}}')
    isInstalled = true
    pkg.displayName = "Trip"
  })
  expect(await readPackageJson(folder)).toEqual({ name: "trip", dependencies: { three: "1" }, displayName: "Trip" })
})

// The first three are valid JSON but no objects; the last has a trailing comma.
test.each(["[1]", "null", "7", '{"a": 1,}'])("one that holds %s is refused and left as it is", async (text) => {
  await writeFile(file, text)
  await expect(updatePackageJson(folder, () => {})).rejects.toMatchObject({
    code: "invalid-input",
    message: expect.stringMatching(/must hold a JSON object|has a syntax error/),
  })
  expect(await readFile(file, "utf8")).toBe(text)
})

test("one that is gone reads as empty, and is not made again where it must exist", async () => {
  // `file` is passed as the folder, and nothing exists there.
  expect(await readPackageJson(file)).toEqual({})
  const gone = { code: "not-found", message: "The folder of Trip is missing." }
  await expect(updatePackageJson(folder, () => {}, { mustExist: gone.message })).rejects.toMatchObject(gone)
  const moved = join(folder, "Trip")
  // The guard lasts as long as the module, but the random folder name keeps it from touching other
  // tests.
  guardHome(moved)
  await expect(updatePackageJson(moved, () => {})).rejects.toThrow(`The project folder ${moved} is missing`)
  // Neither refused update has left a folder or a file behind.
  expect(await readdir(folder)).toEqual([])
})

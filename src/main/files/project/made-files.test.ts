/*
 * Checks that the app writes over a file only when its content is something the app has recorded
 * as its own. Each test gets a new folder with its own record in `.pelmor`, saves or replaces
 * `voice.wav`, and compares names and contents through `held`, which leaves that record out.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, utimes, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { type MadeFiles, madeFiles, writeNew } from "./made-files"

let home: string
let made: MadeFiles
let path: string
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-made-"))
  made = await madeFiles(home)
  path = join(home, "voice.wav")
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => rm(home, { recursive: true })
})

/** What the folder holds, by name. */
async function held() {
  const names = (await readdir(home)).filter((name) => name !== ".pelmor").sort()
  return Object.fromEntries(
    await Promise.all(names.map(async (name) => [name, await readFile(join(home, name), "utf8")])),
  )
}

test("the app's own file is replaced, also after it went back to an earlier one", async () => {
  for (const take of ["one", "two"]) expect(await made.save(path, take)).toBe(path)
  expect(await made.replace(path, "three")).toBeUndefined()
  // The record keeps earlier sums too, so "one" is still known after "two" and "three", and
  // nothing is set aside.
  await writeFile(path, "one")
  expect(await made.replace(path, "four")).toBeUndefined()
  expect(await held()).toEqual({ "voice.wav": "four" })
})

test.each([
  [
    "has another content, whatever its date",
    async () => {
      await made.save(path, "ours")
      await writeFile(path, "mine")
      // An old date changes nothing, as only the sum of the content is looked up.
      await utimes(path, 1, 1)
    },
  ],
  ["was there before", () => writeFile(path, "mine")],
  [
    "is a link to somebody's footage",
    async () => {
      await mkdir(join(home, ".pelmor"), { recursive: true })
      await writeFile(join(home, ".pelmor", "card.wav"), "mine")
      await symlink(join(".pelmor", "card.wav"), path)
    },
  ],
])("a file that %s keeps its content", async (_what, put) => {
  await put()
  expect(await made.save(path, "new")).toBe(join(home, "voice 2.wav"))
  expect(await held()).toEqual({ "voice.wav": "mine", "voice 2.wav": "new" })
  // The person's file has to leave `voice.wav`. "voice 2.wav" is taken by the save above, so it
  // goes on to "voice 3.wav".
  expect(await made.replace(path, "newer")).toBe(join(home, "voice 3.wav"))
  expect(await held()).toEqual({ "voice.wav": "newer", "voice 2.wav": "new", "voice 3.wav": "mine" })
})

test("new files that come at once all stay", async () => {
  // Each call claims its name in one step and counts on if another was faster, so no two share a
  // place.
  const paths = await Promise.all(["a", "b", "c"].map((text) => writeNew(path, text)))
  expect(new Set(paths).size).toBe(3)
  expect(Object.values(await held()).sort()).toEqual(["a", "b", "c"])
})

/*
 * Runs the state-file reader and writer on real files, in a fresh temporary folder for each test.
 * Troubles are kept per path in a map that outlives a single test, so the random folder names also
 * keep the tests apart. What a read notes there decides whether the next save lands.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, rmdir, stat, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { afterEach, beforeEach, expect, test } from "vitest"
import { isRecord } from "../../../shared/is-record"
import { withoutHandles } from "../test-no-handles"
import { readAppState, writeAppState } from "./app-state"
import { fileTroubles } from "./trouble"

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-state-"))
})
afterEach(() => rm(folder, { recursive: true }))

test.each([
  ["has a mistake in it", (file: string) => writeFile(file, '{"a":1,}')],
  ["holds something else", (file: string) => writeFile(file, '["a"]')],
])("a file that %s is kept aside, and the next save begins a new one", async (_name, make) => {
  const file = join(folder, "queue.json")
  await make(file)
  // A rename keeps the inode number and a copy would not, so this number later proves that the
  // damaged file itself was moved.
  const { ino } = await stat(file)
  expect(await readAppState(file, {}, isRecord)).toEqual({})
  await writeAppState(file, "{}")
  const [own, aside] = await readdir(folder)
  expect([own, aside]).toEqual(["queue.json", expect.stringMatching(/^queue\.json\.broken-\d+$/)])
  expect((await stat(join(folder, aside!))).ino).toBe(ino)
})

test("one that can't be read may be whole: whoever needs it hears so, and nothing is saved over it until it was read", async () => {
  const file = join(folder, "accounts.json")
  // Reading a folder gives EISDIR, which is not among the passing codes, so the read fails at once
  // without pauses.
  await mkdir(file)
  await expect(readAppState(file, {}, isRecord)).rejects.toThrow("can't be read: a folder has its name")
  // Resolves without writing, because the failed read left `isUnread` for this path.
  await writeAppState(file, "{}")
  expect(await readdir(folder)).toEqual(["accounts.json"])
  expect(fileTroubles()).toContainEqual({ path: file, why: "can't be read: a folder has its name", isUnread: true })

  await rmdir(file)
  await writeFile(file, '{"a":1}')
  // Still dropped although the file is readable again: only a read that succeeds settles the
  // trouble, and then the save of `{"a":2}` lands.
  await writeAppState(file, "{}")
  expect(await readAppState(file, {}, isRecord)).toEqual({ a: 1 })
  await writeAppState(file, '{"a":2}')
  expect(await readFile(file, "utf8")).toBe('{"a":2}')
})

test("a file is read although the system has no free handles for a moment", async () => {
  const file = join(folder, "lanes.json")
  await writeFile(file, '{"a":1}')
  // The promise travels inside an object, since an async function that returned it bare would wait
  // for the read while the handles are still taken. In 200 ms the first try and the one about 50
  // ms later fail; longer pauses follow.
  const { reading } = await withoutHandles(async () => {
    const reading = readAppState(file, {}, isRecord)
    await sleep(200)
    return { reading }
  })
  expect(await reading).toEqual({ a: 1 })
})

test("one that cannot be kept aside either is never saved over", async () => {
  // There is no room in a name of this length for what marks it as broken.
  const file = join(folder, `${"long".repeat(60)}.json`)
  await writeFile(file, '{"a":1,}')
  // The name has 245 characters and the mark adds 21, above the usual limit of 255. The rename
  // fails, so `isUnread` is noted instead of `aside`.
  expect(await readAppState(file, {}, isRecord)).toEqual({})
  await writeAppState(file, "{}")
  expect(await readFile(file, "utf8")).toBe('{"a":1,}')
})

import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { isRecord } from "../../shared/is-record"
import { readAppState, writeAppState } from "./app-state"

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-state-"))
})
afterEach(() => rm(folder, { recursive: true }))

test.each([
  ["has a mistake in it", (file: string) => writeFile(file, '{"a":1,}')],
  ["holds something else", (file: string) => writeFile(file, '["a"]')],
  ["cannot be read", (file: string) => mkdir(file)],
])("a file that %s is kept aside, and the next save begins a new one", async (_name, make) => {
  const file = join(folder, "queue.json")
  await make(file)
  const { ino } = await stat(file)
  expect(await readAppState(file, {}, isRecord)).toEqual({})
  await writeAppState(file, "{}")
  const [own, aside] = await readdir(folder)
  expect([own, aside]).toEqual(["queue.json", expect.stringMatching(/^queue\.json\.broken-\d+$/)])
  expect((await stat(join(folder, aside!))).ino).toBe(ino)
})

test("one that cannot be kept aside either is never saved over", async () => {
  // There is no room in a name of this length for what marks it as broken.
  const file = join(folder, `${"long".repeat(60)}.json`)
  await writeFile(file, '{"a":1,}')
  expect(await readAppState(file, {}, isRecord)).toEqual({})
  await writeAppState(file, "{}")
  expect(await readFile(file, "utf8")).toBe('{"a":1,}')
})

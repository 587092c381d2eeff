/*
 * Runs the watcher on a real temporary folder and collects what it reports. Each test starts once
 * a first write has been heard, then changes files and waits for their paths, since events arrive
 * some time after the write.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { type TreeWatch, watchTree } from "./watch-tree"

let root: string
let watch: TreeWatch
let seen: Set<string>
let told: number
const failed = vi.fn()

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), "pelmor-watch-"))
  await mkdir(join(root, "node_modules", "solid"), { recursive: true })
  await mkdir(join(root, "scenes"))
  await writeFile(join(root, "scenes", "old.tsx"), "")
  seen = new Set()
  failed.mockClear()
  const hear = (path: string) => {
    seen.add(path)
    told++
  }
  watch = watchTree(root, hear, failed)
  // Every folder takes its watch in its own time.
  await vi.waitFor(async () => {
    // The write is repeated on each try, because one made before the folder has its watch may go
    // unheard.
    await write("scenes/first.tsx")
    expect(seen).toContain("scenes/first.tsx")
  })
  seen.clear()
})
afterEach(async () => {
  watch.close()
  await rm(root, { recursive: true, force: true })
})

const write = (path: string) => writeFile(join(root, path), "x")
/**
 * Other paths may be reported as well, such as those of the folders around a file.
 */
const hears = (...paths: string[]) => vi.waitFor(() => expect([...seen]).toEqual(expect.arrayContaining(paths)))

test("files are reported by their path, those in packages and builds are not", async () => {
  await write("node_modules/solid/index.js")
  await write("scenes/one.tsx")
  await write("index.tsx")
  await hears("index.tsx", "scenes/one.tsx")
  expect([...seen].filter((path) => path.includes("node_modules") || path.endsWith("old.tsx"))).toEqual([])
})

test("a program that writes faster than anyone looks is heard of now and then", async () => {
  told = 0
  // Synchronous writes keep the event loop busy, so no event is handled until all 4000 are done.
  for (let i = 0; i < 2000; i++) for (const name of ["one.txt", "two.txt"]) writeFileSync(join(root, name), `${i}`)
  await hears("one.txt", "two.txt")
  await sleep(100)
  expect(told).toBeLessThan(400)
})

test("a folder that comes later is watched, with what it holds already", async () => {
  await mkdir(join(root, "new/deep"), { recursive: true })
  // The file may be there before its folder is watched; on Linux it is then told of while the
  // folder is entered.
  await write("new/deep/a.tsx")
  await hears("new/deep/a.tsx")
  seen.clear()
  // This second write shows that the new folder has a watch of its own.
  await write("new/deep/b.tsx")
  await hears("new/deep/b.tsx")
})

test("a folder that another one replaces is still watched", async () => {
  // At once, as when a branch is checked out: by the time anyone looks, there is a folder again.
  rmSync(join(root, "scenes"), { recursive: true })
  mkdirSync(join(root, "scenes"))
  await sleep(50)
  await write("scenes/after.tsx")
  await hears("scenes/after.tsx")
})

test("a root that is gone is an error, and nothing is said after the end", async () => {
  await rm(root, { recursive: true })
  // On Linux the root's own rename event leads to a new watch on a path that is gone, which
  // throws.
  await vi.waitFor(() => expect(failed).toHaveBeenCalledOnce())
  watch.close()
  seen.clear()
  await mkdir(root)
  await write("index.tsx")
  // Silence can't be waited for, so a late event gets a fixed time to show up.
  await sleep(50)
  expect(seen).toEqual(new Set())
})

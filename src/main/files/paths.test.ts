/*
 * Checks the path helpers on a real disk, because their answers hang on what the system reports
 * for links, closed folders and names that aren't there. A new temporary folder is made before
 * each test and removed after it, and `at` puts short names into it. The tests of `rebase` and
 * `pathWithin` compare paths only as they are written.
 */
import { chmod, link, mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { exists, insideRoot, isTaken, makeFolder, pathWithin, rebase, sameFile } from "./paths"

let folder: string
const at = (path: string) => join(folder, path)

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-paths-"))
})
afterEach(() => rm(folder, { recursive: true }))

test("a file is the same under another name, a link to it is not", async () => {
  await writeFile(at("a"), "")
  // A hard link shares device and inode number with "a", which is what `sameFile` compares. A
  // symbolic link has an inode of its own, and `lstat` doesn't follow it.
  await link(at("a"), at("same"))
  await symlink(at("a"), at("link"))
  const same = (name: string) => sameFile(at("a"), at(name))
  expect([await same("same"), await same("link"), await same("gone")]).toEqual([true, false, false])
})

test.each([
  ["", true],
  ["a", true],
  ["..notes", true],
  ["not/there/yet", true],
  ["a/../..", false],
  ["../root2/a", false],
  ["out", true],
  ["out/a", false],
  ["out/not/there", false],
  ["in/a", true],
])("whether root/%s is inside the root", async (path, inside) => {
  await mkdir(at("root/real"), { recursive: true })
  await mkdir(at("root2"))
  await symlink(at("root2"), at("root/out"))
  await symlink(at("root/real"), at("root/in"))
  await symlink(at("root"), at("door"))
  // Only the folder that holds the last name is resolved. So "out" counts as inside, being an
  // entry of the root, while "out/a" becomes `root2/a` and falls outside.
  expect(await insideRoot(at("root"), join(at("root"), path))).toBe(inside)
  expect(await insideRoot(at("door"), join(at("door"), path))).toBe(inside)
})

test("nobody takes for gone what lies where the disk doesn't tell", async () => {
  await writeFile(at("film"), "")
  expect(await exists(at("gone/film"))).toBe(false)
  // Without search permission on the folder, the system answers EACCES instead of ENOENT, so "not
  // there" would be a guess.
  await chmod(folder, 0)
  // No folder is closed to the system's own user.
  const isRoot = process.geteuid?.() === 0
  if (isRoot) process.seteuid?.(65534)
  try {
    await expect(exists(at("film"))).rejects.toThrow("EACCES")
    await expect(isTaken(at("film"))).rejects.toThrow("EACCES")
  } finally {
    // The user comes back first, since the folder's mode can be changed only by its owner or root.
    // Without the mode, `afterEach` could not clear the folder.
    if (isRoot) process.seteuid?.(0)
    await chmod(folder, 0o700)
  }
})

test("a root that is still to be made has an inside too", async () => {
  await mkdir(at("real"))
  await symlink(at("real"), at("link"))
  expect(await insideRoot(at("link/new"), at("link/new/a"))).toBe(true)
  // `link/new` resolves to `real/new` through its nearest existing parent, and `link/a` to
  // `real/a`, which is beside it.
  expect(await insideRoot(at("link/new"), at("link/a"))).toBe(false)
})

test("a folder is made with those that hold it, or fails where none can be", async () => {
  // `i >> 1` names each of ten folders twice (0, 0, 1, 1, … 9, 9), so calls race for the same
  // `mkdir` and the loser has to accept the winner's folder.
  const wanted = Array.from({ length: 20 }, (_, i) => at(`a/b/${i >> 1}`))
  await Promise.all(wanted.map(makeFolder))
  expect((await Promise.all(wanted.map(exists))).every(Boolean)).toBe(true)
  await writeFile(at("file"), "")
  await expect(makeFolder(at("file"))).rejects.toMatchObject({ code: "EEXIST" })
  // `stat` fails with ENOTDIR here, which `isFolder` passes on, so no parent is tried.
  await expect(makeFolder(at("file/a/b"))).rejects.toMatchObject({ code: "ENOTDIR" })
  // Linux's own folder answers as if it were not there itself.
  if (process.platform === "linux") await expect(makeFolder("/proc/a/b")).rejects.toMatchObject({ code: "ENOENT" })
})

test("only what lies inside a folder moves with it", () => {
  const [from, to] = [at("old"), at("new")]
  expect(rebase(join(from, "p/a.mp4"), from, to)).toBe(join(to, "p/a.mp4"))
  expect(rebase(from, from, to)).toBe(to)
  // `old2` begins with the same letters as `old`, but no separator follows them.
  expect(rebase(`${from}2/a`, from, to)).toBe(`${from}2/a`)
})

// An empty way means the folder itself, and differs from `undefined` for what lies elsewhere. Two
// leading dots in a name don't lead upwards.
test.each([
  ["/film/assets/a/b.png", "a/b.png"],
  ["/film/assets/..b.png", "..b.png"],
  ["/film/assets", ""],
  ["/film/b.png", undefined],
])("the way from a library to %s", (path, way) => expect(pathWithin("/film/assets", path)).toBe(way))

/*
 * Exercises relink on a temporary project next to a second temporary folder that plays the outer
 * drive and holds one file, rush.mov. The tests mostly fill the library, take its list through
 * keep, then delete, replace or move things and check what relink reports against what really lies
 * on the disk. Both folders are made anew before each test, so the helpers read the current
 * project from the shared variables.
 */
import { lstat, mkdir, mkdtemp, readdir, readFile, readlink, rename, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import * as probing from "../../media/probe"
import { readLibrary } from "../manifest/read-library"
import { ingest } from "./ingest"
import { manifestFiles } from "./manifest"
import { relink } from "./relink"

let dir: string
let outside: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-relink-"))
  outside = await mkdtemp(join(tmpdir(), "pelmor-card-"))
  await writeFile(join(outside, "rush.mov"), "rush")
})
afterEach(async () => {
  await rm(dir, { recursive: true })
  await rm(outside, { recursive: true })
})

const asset = (path: string) => join(dir, "assets", path)
const manifest = () => readFile(join(dir, "assets.yml"), "utf8")

async function write(path: string, data: string) {
  await mkdir(dirname(asset(path)), { recursive: true })
  await writeFile(asset(path), data)
}
/** Stores what is there and gives the list that a version would hold. */
async function keep(): Promise<string> {
  await ingest(dir, { quietMs: 0 })
  await readLibrary(dir)
  return manifest()
}

test("media that lies elsewhere is linked again, and a file that is nowhere is named", async () => {
  await write("a.mov", "a")
  await symlink(join(outside, "rush.mov"), asset("rush.mov"))
  await symlink(outside, asset("card"))
  const list = await keep()
  // Everything still stands where the list says, and what stays in place is reported in neither
  // array.
  expect(await relink(dir, list)).toEqual({ relinked: [], missing: [] })

  await rm(join(dir, "assets"), { recursive: true })
  // The linked folder comes first because manifestFiles puts linked folders before the other
  // records. The entry added for gone.mov has an id that is not in the store and no source, so
  // there is nothing to link it to.
  expect(await relink(dir, `${list}  - path: gone.mov\n    id: 0123456789abcdef\n`)).toEqual({
    relinked: ["card", "a.mov", "rush.mov"],
    missing: ["gone.mov"],
  })
  expect(await readlink(asset("rush.mov"))).toBe(join(outside, "rush.mov"))

  await rename(outside, `${outside}-away`)
  // Both links still stand and are left alone, but the check after each put follows them, finds
  // nothing at the end and counts the paths as missing.
  expect((await relink(dir, list)).missing).toEqual(["card", "rush.mov"])
  await rename(`${outside}-away`, outside)
  expect(await readdir(asset("card"))).toEqual(["rush.mov"])
})

test("nothing outside the library is touched, whatever a list names", async () => {
  await write("a.mov", "a")
  // A real stored id is needed here: with an unknown one relink would find no bytes and write
  // nothing, even if a path got past the checks.
  const [{ id } = { id: "" }] = manifestFiles(await keep())
  await symlink(outside, asset("card"))
  // Paths with a ".." part are dropped by manifestFiles. The absolute one and "." are turned down
  // by placeOf, as are those under card, because that folder is itself a link.
  const paths = ["../index.tsx", join(outside, "rush.mov"), "card/rush.mov", "card/new.mov", ".", "x/../../y.mov"]
  const list = JSON.stringify({ assets: [...paths.map((path) => ({ path, id })), { path: 1 }, "text"] })
  expect(await relink(dir, list)).toEqual({ relinked: [], missing: [] })
  expect(await readdir(outside)).toEqual(["rush.mov"])
  expect((await lstat(join(outside, "rush.mov"))).isFile()).toBe(true)
  expect((await readdir(dir)).sort()).toEqual([".pelmor", "assets", "assets.yml"])
  // A list that can't be parsed counts as one that names no files, so nothing is reported missing.
  expect(await relink(dir, "assets: [")).toEqual({ relinked: [], missing: [] })
})

test("a file that stands in a clip's place is stored before the clip comes back", async () => {
  await write("voice.wav", "take one")
  const list = await keep()
  await rm(asset("voice.wav"))
  await write("voice.wav", "take two")
  // However long it takes to find out what else the file is.
  const slow = vi.spyOn(probing, "probe").mockReturnValue(new Promise(() => {}))
  await readLibrary(dir)
  slow.mockRestore()
  const other = await manifest()
  // Bytes that the store doesn't hold make relink run ingest before it replaces the path. Without
  // that, the second relink below could not bring take two back by its id.
  expect(await relink(dir, list)).toMatchObject({ relinked: ["voice.wav"] })
  expect(await readFile(asset("voice.wav"), "utf8")).toBe("take one")
  await relink(dir, other)
  expect(await readFile(asset("voice.wav"), "utf8")).toBe("take two")
})

test("the library's list keeps what people write into it", async () => {
  await write("a.mov", "a")
  await symlink(join(outside, "rush.mov"), asset("rush.mov"))
  await writeFile(join(dir, "assets.yml"), "note: mine\nassets:\n  - path: a.mov\n    rights: { license: CC0 }\n")
  const list = await keep()
  expect(list).toContain("note: mine")
  expect(list).toContain("license: CC0")
  const listed = manifestFiles(list)
  expect(listed).toEqual([
    { path: "a.mov", id: expect.stringMatching(/^[0-9a-f]{16}$/) },
    { path: "rush.mov", id: expect.any(String), source: join(outside, "rush.mov") },
  ])

  // The drive of one is away, and then the whole library's.
  await rename(outside, `${outside}-away`)
  // The id and source of rush.mov must outlast the time when its bytes can't be read, or a version
  // saved then could not link it again.
  expect(manifestFiles(await keep())).toEqual(listed)
  // Now assets itself is a link that leads nowhere until the drive is renamed back. An unreachable
  // library must not be listed as an empty one.
  await rename(join(dir, "assets"), join(`${outside}-away`, "assets"))
  await symlink(join(outside, "assets"), join(dir, "assets"))
  expect(manifestFiles(await keep())).toEqual(listed)
  await rename(`${outside}-away`, outside)

  await writeFile(join(dir, "assets.yml"), "assets: [")
  expect(await keep()).toBe("assets: [")
  const latin = Buffer.from("note: f\u00fcr mich", "latin1")
  // In latin1 the umlaut is the single byte 0xFC, which is not valid UTF-8. Comparing buffers
  // shows that the file was not decoded and written back with a replacement character.
  await writeFile(join(dir, "assets.yml"), latin)
  await keep()
  expect(await readFile(join(dir, "assets.yml"))).toEqual(latin)
})

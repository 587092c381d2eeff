/*
 * Runs ingest on real files in a temporary project and checks both its report and what then lies
 * in the library and the store. Each test starts with a new project folder, which the helpers
 * reach through the shared `dir`. By default a file younger than ten seconds is at most copied, so
 * tests that want a link in its place at once pass `now` or change its date. The last tests turn
 * to the links themselves and to the stored names.
 */
import { createWriteStream } from "node:fs"
import {
  access,
  constants,
  link,
  lstat,
  mkdir,
  mkdtemp,
  open,
  readdir,
  readFile,
  readlink,
  rename,
  rm,
  symlink,
  truncate,
  utimes,
  writeFile,
} from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest"
import { mediaStamp } from "../media-stamp"
import { ingest } from "./ingest"
import { repairLink } from "./links"
import { repairLinks } from "./relink"
import { idOfStoreName, storeDir, storedFiles, storeName } from "./store"

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-footage-"))
})
afterEach(() => rm(dir, { recursive: true }))

const asset = (path: string) => join(dir, "assets", path)
const read = (path: string) => readFile(asset(path), "utf8")
/**
 * A quiet time of zero turns off the check of a file's age, but a file that is open for writing is
 * still held back.
 */
const now = { quietMs: 0 }
/**
 * Spread into an expected result, this makes toEqual also check that the lists a test doesn't name
 * are empty.
 */
const nothing = { moved: [], copied: [], restored: [], skipped: [] }

/**
 * writeFile follows links, so a test that puts another take in the place of a link removes the
 * link first.
 */
async function write(path: string, data: string) {
  await mkdir(dirname(asset(path)), { recursive: true })
  await writeFile(asset(path), data)
}

test("a clip's bytes go into the store, where nobody can write to them, and a link stands in its place", async () => {
  await write("audio/voice.wav", "take one")
  // Sixty seconds is past the ten of QUIET_MS, so the first run already links the file instead of
  // copying it.
  const aMinuteAgo = Date.now() / 1000 - 60
  await utimes(asset("audio/voice.wav"), aMinuteAgo, aMinuteAgo)
  expect(await ingest(dir)).toEqual({ ...nothing, moved: ["audio/voice.wav"] })

  const target = await readlink(asset("audio/voice.wav"))
  expect(target).toMatch(/^\.\.\/\.\.\/\.pelmor\/media\/voice\.[0-9a-f]{16}\.wav$/)
  const [[id, stored]] = [...(await storedFiles(dir))] as [[string, string]]
  expect(idOfStoreName(target)).toBe(id)
  // 0o222 masks the write bits of owner, group and others.
  expect((await lstat(stored)).mode & 0o222).toBe(0)
  expect(await readdir(storeDir(dir))).toContain("README.txt")
  expect(await ingest(dir)).toEqual(nothing)
})

test("the bytes of a take that was made moments ago are kept, those of one that is still written are not", async () => {
  await write("take.wav", "take one")
  await write("render.wav", "")
  const render = createWriteStream(asset("render.wav"))
  // A write every 20 ms falls within the wait of up to a second in keepCopy, so the file has
  // changed when it is looked at again.
  const writing = setInterval(() => render.write("sound"), 20)
  onTestFinished(async () => {
    clearInterval(writing)
    await new Promise((ended) => render.end(ended))
  })
  const skipped = [{ path: "render.wav", why: "it is still being written" }]
  expect(await ingest(dir)).toEqual({ ...nothing, copied: ["take.wav"], skipped })
  // The bytes are in the store by now, but keepCopy also gives no reason to skip when it finds a
  // twin, so the take is reported as copied again.
  expect(await ingest(dir)).toEqual({ ...nothing, copied: ["take.wav"], skipped })
  expect((await lstat(asset("take.wav"))).isFile()).toBe(true)
  await utimes(asset("take.wav"), 0, 0)
  expect((await ingest(dir)).moved).toEqual(["take.wav"])
  await rm(asset("take.wav"))
  await write("take.wav", "take two")
  // No run followed the second take, and writing it didn't touch the stored bytes of the first.
  const stored = [...(await storedFiles(dir)).values()]
  expect(await Promise.all(stored.map((path) => readFile(path, "utf8")))).toEqual(["take one"])
})

test.runIf(process.platform === "linux")("a film that a program writes slowly is whole in the end", async () => {
  await write("render.wav", "")
  const render = await open(asset("render.wav"), "w")
  // Its bytes until now were kept by an earlier version.
  await ingest(dir)
  // The old date gets the file past the check of its age, so only the open handle can hold it
  // back.
  const aMinuteAgo = Date.now() / 1000 - 60
  await utimes(asset("render.wav"), aMinuteAgo, aMinuteAgo)
  expect(await ingest(dir)).toMatchObject({ moved: [], skipped: [{ path: "render.wav" }] })
  await render.writeFile("sound")
  await render.close()
  expect(await read("render.wav")).toBe("sound")
  // The late write gave the file a new date, so it takes a quiet time of zero to move it now.
  expect(await ingest(dir, now)).toMatchObject({ moved: ["render.wav"] })
  expect(await read("render.wav")).toBe("sound")
})

test("a new file that would fill the disk waits until it is quiet, and no date keeps a file new", async () => {
  await write("endless.mp4", "")
  // This sets a length of 1 TiB without writing content. It exceeds the 4 GiB that one run copies,
  // so keepCopy accepts nothing but a clone.
  await truncate(asset("endless.mp4"), 2 ** 40)
  await write("later.wav", "sound")
  // Its age is about minus 365 days, beyond the one day that a clock may run ahead, so the file
  // counts as quiet.
  const inAYear = Date.now() / 1000 + 365 * 24 * 3600
  await utimes(asset("later.wav"), inAYear, inAYear)
  const skipped = [{ path: "endless.mp4", why: "it is too big to copy while it is new" }]
  expect(await ingest(dir)).toEqual({ ...nothing, moved: ["later.wav"], skipped })
  // Once quiet, the file gets a second name in the store instead of a copy, so its length no
  // longer matters.
  expect((await ingest(dir, now)).moved).toEqual(["endless.mp4"])
})

test("footage doesn't seem changed once a link takes its place, until it is another take", async () => {
  await write("take.wav", "take one")
  await write("copy.wav", "take one")
  await utimes(asset("copy.wav"), 1000, 1000)
  const stamps = () => Promise.all(["take.wav", "copy.wav"].map((path) => mediaStamp(asset(path))))
  const [imported, copied] = await stamps()
  // The copy, dated 1970, is quiet and goes into the store first. The new take then finds its twin
  // there and needs no copy.
  expect((await ingest(dir)).copied).toEqual(["take.wav"])
  expect((await ingest(dir, now)).moved).toContain("take.wav")
  expect(await readlink(asset("copy.wav"))).toBe(await readlink(asset("take.wav")))
  // Both names now lead to one stored file with one date, yet each must keep the stamp it had
  // before.
  expect(await stamps()).toEqual([imported, copied])
  await rm(asset("copy.wav"))
  await write("copy.wav", "take two")
  await ingest(dir, now)
  expect(await stamps()).toEqual([imported, expect.not.stringMatching(copied!)])
})

test("the same bytes are stored once, and other bytes of the same id beside them", async () => {
  await write("a.wav", "same")
  await write("b/a copy.wav", "same")
  await write("empty.mp4", "")
  expect((await ingest(dir, now)).moved).toEqual(["a.wav", "b/a copy.wav", "empty.mp4"])
  // One for the two files with the same bytes, one for the empty film.
  expect((await storedFiles(dir)).size).toBe(2)

  // Of long files only pieces are compared by the id.
  for (const path of ["long.mov", "other.mov"]) {
    await write(path, "x")
    await truncate(asset(path), 9_000_000)
  }
  const bytes = Buffer.alloc(9_000_000)
  bytes[0] = "x".charCodeAt(0)
  // This byte lies outside the pieces that are hashed, so the two films differ while their content
  // ids are equal.
  bytes[2_000_000] = 1
  await writeFile(asset("other.mov"), bytes)
  const before = await readFile(asset("long.mov"))
  expect((await ingest(dir, now)).moved).toEqual(["long.mov", "other.mov"])
  expect(before.equals(await readFile(asset("long.mov")))).toBe(true)
  expect(bytes.equals(await readFile(asset("other.mov")))).toBe(true)
  await writeFile(asset("copy.mov"), bytes)
  await ingest(dir, now)
  // The third film shares its content id with both stored ones, so it must be matched by its bytes
  // and not linked to long.mov.
  expect(await readlink(asset("copy.mov"))).toBe(await readlink(asset("other.mov")))
})

test("what is no footage, not finished or the user's elsewhere stays as it is", async () => {
  const outside = join(dir, "outside")
  await mkdir(outside)
  await writeFile(join(outside, "clip.mov"), "theirs")
  for (const path of ["dl.mp4.part", ".hidden.mov", ".git/pack.bin", "anim.json", "logo.svg"]) await write(path, path)
  await symlink(outside, asset("card"))
  await link(join(outside, "clip.mov"), asset("twin.mov"))
  await write("big.json", "{}")
  // At 5 MiB the file is stored despite its name, while the small anim.json stays a text that can
  // be edited.
  await truncate(asset("big.json"), 5 * 1024 * 1024)

  const { moved, skipped } = await ingest(dir, now)
  expect(moved).toEqual(["big.json"])
  // Only the hard link is reported; the other files that stay are passed over without a reason.
  expect(skipped).toEqual([
    { path: "twin.mov", why: "it has other hard links, so it is the user's file elsewhere too" },
  ])
  expect((await lstat(join(outside, "clip.mov"))).isFile()).toBe(true)

  // Nor does anything move when the library as a whole is linked in.
  await rename(join(dir, "assets"), join(dir, "elsewhere"))
  await symlink(join(dir, "elsewhere"), join(dir, "assets"))
  await write("new.mov", "new")
  expect((await ingest(dir, now)).moved).toEqual([])
})

test("a text that was once stored becomes a file that can be edited, and its stored bytes stay", async () => {
  await write("talk.bin", "words")
  await ingest(dir, now)
  const [stored] = (await storedFiles(dir)).values()
  // The id stays in the new name, since stored bytes are looked up by it. Together with the link
  // below, this makes a text that lies in the store.
  const kept = join(storeDir(dir), storeName("talk.json", idOfStoreName(stored!)!))
  await rename(stored!, kept)
  await rm(asset("talk.bin"))
  await symlink(`../.pelmor/media/${kept.split("/").at(-1)}`, asset("talk.json"))

  expect((await ingest(dir, now)).restored).toEqual(["talk.json"])
  // Stored bytes are read-only, so the restored copy needs write permission of its own.
  await access(asset("talk.json"), constants.W_OK)
  await write("talk.json", "other words")
  expect(await readFile(kept, "utf8")).toBe("words")
})

test("a file that is renamed while somebody looks at it leaves nothing under its old name", async () => {
  await write("0.mp4", "a")
  await ingest(dir, now)
  const looks: Promise<boolean>[] = []
  for (let i = 0; i < 100; i++) {
    // The looks aren't awaited before the rename, so some may still be running when their name is
    // gone. None of them may put a link back there.
    for (let look = 0; look < 4; look++) looks.push(repairLink(dir, asset(`${i}.mp4`)))
    await rename(asset(`${i}.mp4`), asset(`${i + 1}.mp4`))
  }
  await Promise.all(looks)
  expect(await readdir(join(dir, "assets"))).toEqual(["100.mp4"])
})

test("links find their bytes again after the library was sorted", async () => {
  await write("a.mov", "a")
  await write("b.mov", "b")
  await ingest(dir, now)
  await mkdir(asset("day 1/am"), { recursive: true })
  await rename(asset("a.mov"), asset("day 1/am/a.mov"))
  // The link's relative target no longer fits two folders further down. b.mov didn't move, so it
  // isn't among the repaired.
  expect(await repairLinks(dir)).toEqual(["day 1/am/a.mov"])
  expect(await read("day 1/am/a.mov")).toBe("a")
})

test.each([
  ["my take.final.wav", "my take.final.0123456789abcdef.wav"],
  ["noext", "noext.0123456789abcdef"],
  [`${"映".repeat(83)}.mov`, `${"映".repeat(78)}.0123456789abcdef.mov`],
])("the stored name of %s", (name, stored) => {
  expect(storeName(name, "0123456789abcdef")).toBe(stored)
  expect(idOfStoreName(stored)).toBe("0123456789abcdef")
})

/*
 * Checks that paths in a project folder are refused when they lead out of it or to something that
 * is no ordinary file, and that the refusal names the culprit. All tests share one `film` folder,
 * filled once with links, a pipe and a huge file beside a `private` folder. None of them may
 * change those entries, since the others rely on them.
 */
import { execFileSync } from "node:child_process"
import { mkdir, mkdtemp, rm, stat, symlink, truncate, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { ownFile, ownFolder, readOwn } from "./own-files"

let place: string
const film = () => join(place, "film")

beforeAll(async () => {
  place = await mkdtemp(join(tmpdir(), "pelmor-own-"))
  await mkdir(join(film(), "notes"), { recursive: true })
  await mkdir(join(place, "private"))
  await writeFile(join(place, "private/key.txt"), "secret")
  await writeFile(join(film(), "notes/a.md"), "mine")
  // Relative targets count from the folder that holds the link, so `../private` is the neighbour
  // of `film`.
  const links = {
    "key.txt": "../private/key.txt",
    folder: "../private",
    "inside.md": "notes/a.md",
    gone: "nowhere",
    loop: "loop",
    zero: "/dev/zero",
  }
  for (const [name, target] of Object.entries(links)) await symlink(target, join(film(), name))
  await writeFile(join(film(), "huge.md"), "")
  // Truncating upwards sets the size to 2^40 bytes without writing them. The size is checked
  // before reading, so the content is never loaded.
  await truncate(join(film(), "huge.md"), 2 ** 40)
  // Opening a pipe to read can block until somebody writes, so it must be refused by its `stat`
  // alone.
  execFileSync("mkfifo", [join(film(), "pipe")])
  await symlink(film(), join(place, "alias"))
})
afterAll(() => rm(place, { recursive: true }))

// For a path below a link, the message names the link and not the whole path: `folder/new/file` is
// followed up to `folder`, the first part that exists.
test.each([
  ["key.txt", /film\/key\.txt is a link to .*private\/key\.txt/],
  ["folder/key.txt", /film\/folder is a link to .*private,/],
  ["folder/new/file", /film\/folder is a link to .*private,/],
  ["gone", /film\/gone is a link that leads nowhere/],
  ["gone/below", /film\/gone is a link that leads nowhere/],
  ["loop", /film\/loop is a link that leads nowhere/],
  ["zero", /film\/zero is a link to \/dev\/zero/],
  ["pipe", /film\/pipe is no ordinary file/],
  ["notes", /film\/notes is no ordinary file/],
  ["huge.md", /film\/huge\.md is far too large/],
  ["../private/key.txt", /is outside the project/],
])("%s is refused by its name", async (path, sentence) => {
  await expect(readOwn(film(), path)).rejects.toThrow(sentence)
})

test("what is the folder's own is found by its own path, also where it is not there yet", async () => {
  expect(await readOwn(film(), "notes/a.md")).toBe("mine")
  expect(await readOwn(film(), "notes/b.md")).toBeNull()
  expect(await ownFile(film(), "inside.md")).toBe(join(film(), "notes/a.md"))
  // The root is reached through a link here, and the answer keeps `alias` as it was given instead
  // of the real `film`.
  expect(await ownFile(join(place, "alias"), "new/b.md")).toBe(join(place, "alias/new/b.md"))
  expect(await ownFolder(film(), "notes")).toBe(join(film(), "notes"))
  await expect(ownFolder(film(), "notes/a.md")).rejects.toThrow("is no folder")
})

test("a folder may come into being while its place is looked up", async () => {
  const rounds = Array.from({ length: 300 }, async (_, i) => {
    // Not awaited yet, so that the folder can appear between two questions of the lookup. A name
    // missing at first and taken a moment later must not pass for a dead link.
    const place = ownFile(film(), `made ${i}/a`)
    // Sooner or later, by so many questions to the disk.
    for (let k = 0; k < i % 10; k++) await stat(film())
    await mkdir(join(film(), `made ${i}`))
    await place
  })
  await Promise.all(rounds)
})

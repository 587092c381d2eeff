/*
 * Fills a real temporary folder for each test and reads it back with readTracked, setting
 * trackable beside it to show that both agree on the names. The limits on size, total and number
 * are reached with real files.
 */
import { mkdir, mkdtemp, rm, symlink, truncate, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { utf8 } from "../../files/content/read-saved"
import { readTracked, trackable } from "./tracked-files"

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-tracked-"))
})
afterEach(() => rm(dir, { recursive: true }))

/**
 * A file holds its own path unless told otherwise, so the expected map can pair each path with
 * itself.
 */
async function write(path: string, data: string | Uint8Array = path) {
  await mkdir(dirname(join(dir, path)), { recursive: true })
  await writeFile(join(dir, path), data)
}

test("a version holds the project's text and nothing else", async () => {
  const held = ["Intro.TSX", "assets.yml", "assets/transcripts/talk.json", "components/Title.tsx", "index.tsx"]
  const left = ["assets/clip.mp4", "exports/cut.json", ".pelmor/cache/x.json", "a/dist/b.js", ".env.json", "LICENSE"]
  for (const path of [...held, ...left]) await write(path)
  // The byte e9 alone is not valid UTF-8, so the file is passed over without making the answer
  // partial.
  await write("latin1.txt", Buffer.from([0xe9]))
  await symlink(join(dir, "index.tsx"), join(dir, "link.tsx"))
  await symlink(join(dir, "assets"), join(dir, "elsewhere"))

  expect(await readTracked(dir)).toEqual({ files: new Map(held.map((path) => [path, path])), partial: false })
  expect([...held, ...left].filter(trackable)).toEqual(held)
  expect(utf8(Buffer.from([0xef, 0xbb, 0xbf, 0x61]))).toBe("\uFEFFa")
})

test("what does not fit is left out, and only a text among the media is none", async () => {
  await write("assets/big.json")
  // Truncate stretches the file to 5 MiB, past the 4 MiB of TEXT_MAX. Under assets/ that leaves
  // partial false; big.md below sets it.
  await truncate(join(dir, "assets/big.json"), 5 * 1024 * 1024)
  expect(await readTracked(dir)).toEqual({ files: new Map(), partial: false })
  await write("big.md")
  await truncate(join(dir, "big.md"), 5 * 1024 * 1024)
  expect((await readTracked(dir)).partial).toBe(true)

  // Sixteen of these take 64 MiB less 16 bytes, so the last in name order, long/9.md, finds no
  // room, while the 8 bytes of small.md still do.
  for (let n = 0; n < 17; n++) await write(`long/${n}.md`, "x".repeat(4 * 1024 * 1024 - 1))
  await write("small.md")
  const { files } = await readTracked(dir)
  expect(files.has("long/9.md")).toBe(false)
  expect(files.has("small.md")).toBe(true)
  expect(files.size).toBe(17)
})

test("of too many files the film's own are held, and of its library the first ones", async () => {
  // Numbers from 1000 to 6000 have four digits each, so order by name is order by number. Two own
  // files and 4998 icons make the 5000 of FILES_MAX.
  const icons = Array.from({ length: 5001 }, (_, n) => `assets/${n + 1000}.svg`)
  await Promise.all([...icons, "index.tsx", "scenes/end.tsx"].map((name) => write(name)))
  const { files, partial } = await readTracked(dir)
  expect([...files.keys()]).toEqual(["index.tsx", "scenes/end.tsx", ...icons.slice(0, 4998)])
  expect(partial).toBe(true)
})

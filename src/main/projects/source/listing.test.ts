/*
 * Runs the listing and the check for binary files on real files, in a temporary folder that is
 * made anew before each test and removed after it. Files are named relative to that folder, while
 * the helper that writes them returns the absolute path that fileInfo needs.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { fileInfo, listProjectFiles, skippedPath } from "./listing"

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-files-"))
})
afterEach(() => rm(folder, { recursive: true }))

async function write(path: string, data: string | Buffer = "x"): Promise<string> {
  await mkdir(dirname(join(folder, path)), { recursive: true })
  await writeFile(join(folder, path), data)
  return join(folder, path)
}

test("what people wrote is listed, folders in their place; tools, downloads and links are not", async () => {
  // This is the order of the walk, not of sorted paths: the folder a is entered before a-b.txt is
  // reached, though a-b.txt would sort before a/b.txt.
  const own = [".gitignore", "a/b.txt", "a-b.txt", "assets/logo.png", "index.tsx", "styles/deep/a.css"]
  const others = ["node_modules/x.js", ".pelmor/x", "exports/x.mp4", ".dstmp-1/x", "a/.DS_Store", "clip.mp4.part"]
  for (const path of [...others, ...own]) await write(path)
  await symlink(tmpdir(), join(folder, "elsewhere"))
  expect(await listProjectFiles(folder)).toEqual({ files: own, truncated: false })
  expect(await listProjectFiles(folder, { maxFiles: 2 })).toEqual({ files: own.slice(0, 2), truncated: true })
  // The project folder is depth 0, so styles is still read at depth 1 but deep is not: its a.css
  // is left out, and that alone makes the list truncated.
  const shallow = await listProjectFiles(folder, { maxDepth: 1 })
  expect(shallow).toEqual({ files: own.slice(0, 5), truncated: true })
})

// The last name is judged as a file, so a bare cache is not skipped.
test.each([
  ["notes/plan.txt", false],
  ["cache", false],
  ["node_modules/x/index.js", true],
  [".pelmor\\cache\\a.json", true],
  ["assets/.DS_Store", true],
])("%s is skipped: %s", (path, skipped) => expect(skippedPath(path)).toBe(skipped))

test("a file is text unless its name or its first bytes say otherwise", async () => {
  const isBinary = async (path: string, data: string | Buffer) => (await fileInfo(await write(path, data))).binary
  expect(await isBinary("a.txt", "hello")).toBe(false)
  expect(await isBinary("b.dat", Buffer.from([0x41, 0, 0x42]))).toBe(true)
  expect(await isBinary("c.woff2", "text")).toBe(true)
  expect(await isBinary("empty.txt", "")).toBe(false)
  await expect(fileInfo(folder)).rejects.toThrow("That is not a file.")
})

/*
 * Checks `applyRewrites` on real files: it compares every file with its expected text first, and
 * only then hands all changes to `replaceFiles`. The tests cover a full run, a refusal before
 * anything is written, and a failure that must leave the old texts.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { applyRewrites, ConflictError } from "./rewrites"

let folder: string
const at = (path: string) => join(folder, path)

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-rewrites-"))
  await writeFile(at("a.tsx"), "a2")
  await writeFile(at("gone.tsx"), "g2")
})
afterEach(() => rm(folder, { recursive: true }))

test("files go back to their texts, made and removed with the rest, and each is told", async () => {
  const told: string[] = []
  // The folder `new` doesn't exist yet and is made on the way. Paths go in relative to the folder
  // and are told in full.
  await applyRewrites(
    folder,
    [
      { path: "a.tsx", expect: "a2", text: "a1" },
      { path: "gone.tsx", expect: "g2", text: null },
      { path: "new/b.tsx", expect: null, text: "b1" },
    ],
    (path, text) => told.push(`${path} ${text}`),
  )
  expect(await readFile(at("a.tsx"), "utf8")).toBe("a1")
  expect(await readFile(at("new/b.tsx"), "utf8")).toBe("b1")
  await expect(readFile(at("gone.tsx"))).rejects.toThrow()
  expect(told).toEqual([`${at("a.tsx")} a1`, `${at("gone.tsx")} null`, `${at("new/b.tsx")} b1`])
})

test("nothing is written when one file holds something else", async () => {
  // The byte 0xff is no valid UTF-8. A lenient decoder would turn it into U+FFFD, exactly the text
  // expected below, and miss the conflict.
  await writeFile(at("bytes.txt"), Buffer.from([0xff]))
  const first = { path: "a.tsx", expect: "a2", text: "a1" }
  for (const path of ["gone.tsx", "missing.tsx", "bytes.txt"]) {
    // The first rewrite fits its file, so `a.tsx` would change if files were checked one by one
    // while writing.
    const failure = applyRewrites(folder, [first, { path, expect: "\uFFFD", text: "x" }])
    await expect(failure).rejects.toThrow(ConflictError)
    await expect(failure).rejects.toThrow(`${path} changed after this turn.`)
  }
  await expect(applyRewrites(folder, [first, { path: "../x", expect: null, text: "x" }])).rejects.toThrow("outside")
  expect(await readFile(at("a.tsx"), "utf8")).toBe("a2")
})

test("when one write fails, those before it are put back", async () => {
  // The last path needs a folder where the file `a.tsx` stands, which the system may refuse with
  // either code.
  const rewrites = [
    { path: "a.tsx", expect: "a2", text: "a1" },
    { path: "gone.tsx", expect: "g2", text: null },
    { path: "a.tsx/b.tsx", expect: null, text: "x" },
  ]
  await expect(applyRewrites(folder, rewrites)).rejects.toThrow(/ENOTDIR|EEXIST/)
  expect(await readFile(at("a.tsx"), "utf8")).toBe("a2")
  expect(await readFile(at("gone.tsx"), "utf8")).toBe("g2")
})

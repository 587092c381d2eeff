/*
 * Checks that a sweep leaves everything while a session is open, and afterwards removes only empty
 * folders with a closed name.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { keepClosedNames, sweepLeftovers } from "./leftovers"

test("what a stopped command of Codex left in a project goes, once no session is open there", async () => {
  const film = await mkdtemp(join(tmpdir(), "pelmor-leftovers-"))
  onTestFinished(() => rm(film, { recursive: true }))
  for (const name of [".git", ".codex", ".aws", "assets"]) await mkdir(join(film, name))
  await writeFile(join(film, ".codex/notes.md"), "")
  const over = keepClosedNames(film)
  await sweepLeftovers(film)
  expect(await readdir(film)).toContain(".git")
  await over()
  // .codex stays because it holds a file, assets because its name is not a closed one.
  expect((await readdir(film)).sort()).toEqual([".codex", "assets"])
})

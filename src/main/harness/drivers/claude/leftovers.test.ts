/*
 * Builds a throwaway project folder with placeholder-like files, then checks that the sweep waits
 * for the open session and removes only empty files without a write bit.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { keepClosedNames, sweepLeftovers } from "./leftovers"

test("what an ended Claude Code left in a project goes, once no session is open there; what is somebody's stays", async () => {
  const film = await mkdtemp(join(tmpdir(), "pelmor-leftovers-"))
  onTestFinished(() => rm(film, { recursive: true }))
  const put = (path: string, text = "", mode = 0o444) => writeFile(join(film, path), text, { mode })
  await mkdir(join(film, ".claude/agents"), { recursive: true })
  for (const path of [".bashrc", ".mcp.json", "empty.txt", ".claude/settings.json"]) await put(path)
  // These two break one condition each: .gitconfig has content, .zshrc can be written.
  await put(".gitconfig", "[user]")
  await put(".zshrc", "", 0o644)

  const over = keepClosedNames(film)
  await sweepLeftovers(film)
  expect(await readdir(film)).toContain(".bashrc")
  // The count falls from 1 to 0, so this sweep runs.
  await over()
  expect((await readdir(film)).sort()).toEqual([".gitconfig", ".zshrc", "empty.txt"])
})

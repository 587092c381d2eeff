/*
 * Provokes real failures of the file system and of the JSON parser, and checks which of them each
 * handler turns into its value.
 */
import { mkdir, mkdtemp, readdir, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { readLogs } from "../log/log"
import { ifMissing, ifUnreadable, ifUnusable } from "./if-missing"

test("only what isn't there is empty by itself, and the log knows what was done without", async () => {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-missing-"))
  onTestFinished(() => rm(folder, { recursive: true }))
  await mkdir(join(folder, "notes"))
  expect(await readdir(join(folder, "gone")).catch(ifMissing([]))).toEqual([])
  // Reading a folder as a file fails with EISDIR: something is there, so it doesn't count as
  // missing.
  const read = () => readFile(join(folder, "notes"), "utf8")
  await expect(read().catch(ifMissing(""))).rejects.toThrow("EISDIR")
  await expect(read().catch(ifUnusable(""))).rejects.toThrow("EISDIR")
  const parse = async () => JSON.parse("{")
  // A syntax error carries no syscall, which is how it is told from a disk's refusal.
  expect(await parse().catch(ifUnusable("none"))).toBe("none")
  // Both failures have the same message, so only the first is logged.
  for (const _time of [1, 2]) expect(await read().catch(ifUnreadable("none"))).toBe("none")
  expect(readLogs({ contains: "EISDIR" })).toHaveLength(1)
})

/*
 * Builds files of nine million bytes in a temporary folder and checks sameContent against copies,
 * links, near-copies and a path that isn't there.
 */
import { appendFile, link, mkdtemp, open, rm, symlink, truncate, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { sameContent } from "./content-id"

test("two takes are the same only when all their bytes are", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-same-"))
  onTestFinished(() => rm(dir, { recursive: true }))
  const at = (name: string) => join(dir, name)
  for (const name of ["take.wav", "copy.wav", "muted.wav", "longer.wav"]) {
    await writeFile(at(name), "take")
    await truncate(at(name), 9_000_000)
  }
  // Between the pieces that the id is made of.
  const muted = await open(at("muted.wav"), "r+")
  // At 9,000,000 bytes the id covers 1 MiB each from 0, 3,975,712 and 7,951,424. Offset 2,000,000
  // lies in none of them, so both ids match and only sameBytes finds the difference.
  await muted.write(Buffer.from([1]), 0, 1, 2_000_000)
  await muted.close()
  await appendFile(at("longer.wav"), "x")
  await link(at("take.wav"), at("hard.wav"))
  await symlink("take.wav", at("link.wav"))

  const same = (name: string) => sameContent(at("take.wav"), at(name))
  expect(await Promise.all(["copy.wav", "hard.wav", "link.wav"].map(same))).toEqual([true, true, true])
  expect(await Promise.all(["muted.wav", "longer.wav"].map(same))).toEqual([false, false])
  await expect(same("gone.wav")).rejects.toThrow("ENOENT")
})

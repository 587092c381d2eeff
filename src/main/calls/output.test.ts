/*
 * Fills a temporary folder of its own with more looks than are kept, and checks on disk what the
 * clean-up leaves.
 */
import { mkdtemp, readdir, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { outputFile, outputFolder, saveOutput, withTemporary } from "./output"

test("of the pictures that agents only look at the latest stay, and so does all else in their folders", async () => {
  const base = await mkdtemp(join(tmpdir(), "pelmor-output-test-"))
  onTestFinished(() => rm(base, { recursive: true }))
  await withTemporary(base, async () => {
    const [sound, seen, used] = [
      await outputFile(undefined, "sfx", "wav"),
      await outputFolder(undefined, "capture"),
      await outputFolder(undefined, "capture"),
    ]
    await saveOutput(sound, "a sound")
    for (const folder of [seen, used]) await saveOutput(join(folder, "0f.png"), "a picture")
    // Written without `saveOutput`, so it doesn't count as made by a tool.
    await writeFile(join(used, "notes.md"), "an agent's")
    for (let i = 0; i < 200; i++) await outputFolder(undefined, "capture")
    // Of 203 folders, 202 are looks, two over the limit. `seen` goes; `used` stays, as `rmdir`
    // fails on its note. Nobody awaits the removal, hence the polling.
    await expect.poll(() => readdir(base)).toHaveLength(202)
    await expect.poll(() => readdir(used)).toEqual(["notes.md"])
    expect(await readdir(join(sound, ".."))).toHaveLength(1)
  })
})

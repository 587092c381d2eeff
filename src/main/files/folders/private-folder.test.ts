/*
 * Checks the mode bits that folders on a real disk have after being made private.
 */
import { chmod, mkdir, mkdtemp, rm, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { makePrivate } from "./private-folder"

test.skipIf(process.platform === "win32")("others enter neither a new folder nor one that stood open", async () => {
  const root = await mkdtemp(join(tmpdir(), "pelmor-private-"))
  onTestFinished(() => rm(root, { recursive: true }))
  const rights = async (folder: string) => ((await stat(join(root, folder))).mode & 0o7777).toString(8)
  for (const [folder, mode] of [
    ["open", 0o755],
    ["shared", 0o1777],
  ] as const) {
    await mkdir(join(root, folder))
    // The umask cuts the mode that mkdir is given, but not that of chmod.
    await chmod(join(root, folder), mode)
  }
  for (const folder of ["open", "shared", "new/profile"]) await makePrivate(join(root, folder))
  // The shared folder keeps 1777: its sticky bit, 0o1000, makes closeToOthers return before the
  // chmod.
  expect(await Promise.all(["open", "new/profile", "shared"].map(rights))).toEqual(["700", "700", "1777"])
})

/*
 * Runs ingest against a real temporary folder while node:fs/promises is mocked so that hard links
 * fail with EPERM and symbolic ones fail when the shared flag says so. Each case sets the flag
 * before its first file call, and the mock reads it anew at each symlink call, so one mock serves
 * both cases.
 */
import * as fs from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { ingest } from "./ingest"
import { storedFiles } from "./store"

// Memory cards and many outer drives know no hard links, and often no symbolic ones either.

const disk = vi.hoisted(() => ({ knowsSymlinks: true }))
vi.mock("node:fs/promises", async (original) => {
  const real = await original<typeof fs>()
  const refused = () => Promise.reject(Object.assign(new Error("not permitted"), { code: "EPERM" }))
  const symlink: typeof fs.symlink = (...args) => (disk.knowsSymlinks ? real.symlink(...args) : refused())
  return { ...real, link: refused, symlink }
})

test.each([true, false])(
  "a clip stays online on a disk without hard links; symbolic ones: %s",
  async (knowsSymlinks) => {
    disk.knowsSymlinks = knowsSymlinks
    const dir = await fs.mkdtemp(join(tmpdir(), "pelmor-disk-"))
    onTestFinished(() => fs.rm(dir, { recursive: true }))
    const clip = join(dir, "assets", "a.mov")
    await fs.mkdir(join(dir, "assets"))
    await fs.writeFile(clip, "a", { mode: 0o640 })

    const { moved, skipped } = await ingest(dir, { quietMs: 0 })
    expect(moved).toEqual(knowsSymlinks ? ["a.mov"] : [])
    expect(skipped).toEqual(knowsSymlinks ? [] : [{ path: "a.mov", why: "it could not be moved (EPERM)" }])
    expect((await storedFiles(dir)).size).toBe(knowsSymlinks ? 1 : 0)
    expect(await fs.readFile(clip, "utf8")).toBe("a")
    // stat follows links: with symbolic links this is the mode of the stored file, without them
    // the clip's own, as it was written.
    expect((await fs.stat(clip)).mode & 0o777).toBe(knowsSymlinks ? 0o444 : 0o640)
  },
)

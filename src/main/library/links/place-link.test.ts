import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { linkUnderFreeNames } from "./place-link"

vi.mock("node:fs/promises", async (actual) => {
  const refuse = async () => {
    throw Object.assign(new Error("EPERM: operation not permitted"), { code: "EPERM" })
  }
  return { ...(await actual<typeof import("node:fs/promises")>()), symlink: refuse, link: refuse }
})

test("on a memory card, which knows no links, files are copied whole and folders refused with a way out", async () => {
  const card = await mkdtemp(join(tmpdir(), "pelmor-card-"))
  const [clip, project] = [join(card, "clip.mp4"), await mkdtemp(join(card, "assets-"))]
  await writeFile(clip, "clip")
  expect(await linkUnderFreeNames(project, [clip, clip], project)).toEqual(["clip.mp4", "clip 2.mp4"])
  expect(await readFile(join(project, "clip 2.mp4"), "utf8")).toBe("clip")
  await expect(linkUnderFreeNames(project, [project], project)).rejects.toThrow("Import the files in it instead.")
  expect(await readdir(project)).toEqual(["clip 2.mp4", "clip.mp4"])
  await rm(card, { recursive: true })
})

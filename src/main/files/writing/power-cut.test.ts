import { execFileSync } from "node:child_process"
import { copyFile, mkdir, mkdtemp, open, readFile, rm, truncate, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { replaceFile } from "./replace-file"
import { writeFileAtomic } from "./write-file"

const OLD = "The film as it was.\n"
const NEW = "The film with its last edit.\n"

// A copy of a disk's image is what a power cut would leave of it: what only the memory holds isn't in there.
const hasDisks =
  process.platform === "linux" && process.getuid?.() === 0 && tries("losetup", "--find") && tries("mkfs.ext4", "-V")

test.runIf(hasDisks)("a power cut leaves no written file empty", async ({ skip }) => {
  const home = await mkdtemp(join(tmpdir(), "pelmor-cut-"))
  onTestFinished(() => rm(home, { recursive: true }))
  const disk = async (name: string) => {
    const [image, folder] = [join(home, `${name}.img`), join(home, name)]
    await mkdir(folder)
    return { image, folder, mount: () => execFileSync("mount", ["-o", "loop", image, folder]) }
  }
  const before = await disk("before")
  await writeFile(before.image, "")
  await truncate(before.image, 16 * 1024 * 1024)
  execFileSync("mkfs.ext4", ["-q", "-F", before.image])
  try {
    before.mount()
  } catch {
    skip("Nobody may mount a disk here.")
  }
  const at = (name: string) => join(before.folder, name)
  const after = await disk("after")
  try {
    for (const name of ["replaced", "rewritten"]) await writeFile(at(name), OLD)
    execFileSync("sync", ["-f", before.folder])

    await replaceFile(at("replaced"), NEW, OLD)
    await writeFileAtomic(at("rewritten"), NEW)
    await writeFileAtomic(at("new"), NEW)
    // Whatever else is saved brings the new names to the disk.
    const other = await open(at("other"), "w")
    await other.sync()
    await other.close()
    await copyFile(before.image, after.image)
  } finally {
    execFileSync("umount", [before.folder])
  }
  after.mount()
  try {
    for (const name of ["replaced", "rewritten", "new"]) {
      expect(await readFile(join(after.folder, name), "utf8"), name).toBe(NEW)
    }
  } finally {
    execFileSync("umount", [after.folder])
  }
})

function tries(program: string, ...args: string[]): boolean {
  try {
    execFileSync(program, args, { stdio: "ignore" })
    return true
  } catch {
    return false
  }
}

/*
 * Plays an agent that swaps its files for links while a tool runs, first for single files that are
 * read, then for a folder that is written to. What was opened before the swap has to stay
 * reachable, and what is opened after it has to be refused.
 */
import { copyFile, mkdir, mkdtemp, readdir, readFile, rename, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { held, holdingFiles } from "./held-files"
import { saveOutput } from "./output"

// Elsewhere `holdingFiles` just runs the work and holds nothing.
test.runIf(process.platform === "linux")("a link in the place of a file leads no tool out of the project", async () => {
  const base = await mkdtemp(join(tmpdir(), "pelmor-held-test-"))
  onTestFinished(() => rm(base, { recursive: true }))
  const [film, secret] = [join(base, "film"), join(base, "secret.wav")]
  const [early, late] = [join(film, "early.wav"), join(film, "late.wav")]
  await mkdir(film)
  await writeFile(secret, "private")
  for (const path of [early, late]) await writeFile(path, "a take")
  // Renaming puts the link over the existing file in one step; `symlink` alone fails where
  // something already lies.
  const swap = async (path: string) => {
    await symlink(secret, `${path}.link`)
    await rename(`${path}.link`, path)
  }
  const isInFilm = (path: string) => path.startsWith(film)
  await holdingFiles({ isItsOwn: isInFilm, may: (_access, real) => isInFilm(real) }, async () => {
    expect(held(early)).toMatch(/\.wav$/)
    for (const path of [early, late]) await swap(path)
    // What was opened is read on, and what leads out by now is not.
    await copyFile(held(early), join(base, "copy"))
    expect(await readFile(join(base, "copy"), "utf8")).toBe("a take")
    // `late` is opened only now, so its real path is that of `secret`, outside `film`.
    expect(() => held(late)).toThrow("led out of the project")
    // Not the agent's own path, so it comes back unopened and unjudged.
    expect(held(secret)).toBe(secret)

    const folder = join(film, "pictures")
    await mkdir(folder)
    expect(await saveOutput(join(folder, "0f.png"), "one")).toBe(join(folder, "0f.png"))
    await rename(folder, join(film, "moved"))
    await symlink(base, folder)
    // `pictures` leads to `base` by now, yet the folder held since the first save is the one
    // called `moved`, so the file lands there under the name that was asked for.
    expect(await saveOutput(join(folder, "1f.png"), "two")).toBe(join(folder, "1f.png"))
    expect(await readdir(join(film, "moved"))).toEqual(["0f.png", "1f.png"])
  })
  // Outside of a call nothing is held, so even a swapped path comes back as it is.
  expect(held(late)).toBe(late)
})

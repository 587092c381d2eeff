/*
 * Checks, on real files in a temporary profile, that the registry falls back to its copy of the
 * last start.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { Registry } from "./registry"

test("a damaged list of projects is that of the last start, whose copy holds up no start", async () => {
  const profile = await mkdtemp(join(tmpdir(), "pelmor-registry-"))
  onTestFinished(() => rm(profile, { recursive: true }))
  const [list, copy] = [join(profile, "projects.json"), join(profile, "projects.last-start.json")]
  const start = async () => {
    const registry = new Registry(profile)
    await registry.load()
    // Loading doesn't wait for the copy to be written; without this the next change to the files
    // could overtake it.
    await registry.landed()
    return registry.projects.map(({ id }) => id)
  }
  await writeFile(list, JSON.stringify({ projects: [{ id: "trip", dir: join(profile, "trip") }] }))
  // Neither can it be read nor written.
  await mkdir(join(copy, "in the way"), { recursive: true })
  expect(await start()).toEqual(["trip"])
  await rm(copy, { recursive: true })
  // With the folder gone, this start can write the copy that the last one needs.
  expect(await start()).toEqual(["trip"])
  // JSON cut off in the middle.
  await writeFile(list, '{"projects": [{"id": "tr')
  expect(await start()).toEqual(["trip"])
})

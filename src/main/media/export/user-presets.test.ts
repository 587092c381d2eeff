import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { testFolder } from "../test-media"
import { UserPresets } from "./user-presets"

const folder = testFolder()

test("presets are saved filled in, one for each name", async () => {
  const presets = new UserPresets(join(folder.path, "presets.json"))
  expect(await presets.list()).toEqual([])
  const [saved] = await Promise.all([
    presets.save("  Client   deliverable ", { format: "mp4" }),
    presets.save("Second", {}),
  ])
  expect(saved.id).toMatch(/^user-\w{8}$/)
  expect(saved).toMatchObject({ name: "Client deliverable", settings: { video: { codec: "avc" } } })
  const again = await presets.save("client deliverable", { format: "mov" })
  expect(again.id).toBe(saved.id)
  expect((await presets.list()).map(({ name }) => name)).toEqual(["client deliverable", "Second"])
  await expect(presets.save(" ", {})).rejects.toThrow("Give the preset a name.")
  expect([await presets.remove(saved.id), await presets.remove(saved.id)]).toEqual([true, false])
})

test("presets that can't be read are never written over", async () => {
  const broken = join(folder.path, "broken.json")
  await writeFile(broken, "[{")
  await new UserPresets(broken).save("New", {})
  const aside = (await readdir(folder.path)).find((name) => name.startsWith("broken.json.broken-"))!
  expect(await readFile(join(folder.path, aside), "utf8")).toBe("[{")

  const unreadable = join(folder.path, "unreadable.json")
  await mkdir(unreadable)
  await expect(new UserPresets(unreadable).save("New", {})).rejects.toThrow("EISDIR")
})

import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { testFolder } from "../media/test-media"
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

test("what only a newer version understands stays in the file", async () => {
  const file = join(folder.path, "newer.json")
  const [known, unknown] = [
    { id: "a", name: "Mine", settings: {}, folder: "Clients" },
    { id: "b", chain: [] },
  ]
  await writeFile(file, JSON.stringify([unknown, known]))
  const presets = new UserPresets(file)
  expect(await presets.list()).toEqual([known])
  await presets.save("mine", {})
  expect(JSON.parse(await readFile(file, "utf8"))).toMatchObject([unknown, { name: "mine", folder: "Clients" }])
  await presets.remove("a")
  expect(JSON.parse(await readFile(file, "utf8"))).toEqual([unknown])
})

test.each(["[{", '{"presets":[]}'])("presets that can't be read are never written over: %s", async (text) => {
  const broken = join(folder.path, `broken${text.length}.json`)
  await writeFile(broken, text)
  await new UserPresets(broken).save("New", {})
  const aside = (await readdir(folder.path)).find((name) => name.startsWith(`broken${text.length}.json.broken-`))!
  expect(await readFile(join(folder.path, aside), "utf8")).toBe(text)
})

test("presets whose file can't be read now may be whole, so nothing is saved", async () => {
  const unreadable = join(folder.path, "unreadable.json")
  await mkdir(unreadable)
  await expect(new UserPresets(unreadable).save("New", {})).rejects.toThrow("can't be read")
})

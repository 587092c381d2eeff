import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { readProjectGlossary, updateProjectGlossary } from "./project-glossary"

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-glossary-"))
  await writeFile(join(dir, "script.md"), "---\npronounce:\n  Debian: deb-ee-an\n---\n\nHi.\n")
  return () => rm(dir, { recursive: true })
})

const file = () => join(dir, "package.json")
const saved = async () => JSON.parse(await readFile(file(), "utf8"))

test("terms are kept beside other settings, and the narration's own are known without being written", async () => {
  await writeFile(file(), '{"name":"film","pelmor":{"export":{"main":{}}}}')
  expect(await readProjectGlossary(dir)).toEqual({ Debian: ["deb ee an"] })
  await updateProjectGlossary(dir, { Pardus: ["Harvest"] }, [])
  await updateProjectGlossary(dir, { Pardus: ["Parlus"] }, [])
  expect(await saved()).toEqual({
    name: "film",
    pelmor: { export: { main: {} }, glossary: { Pardus: ["Harvest", "Parlus"] } },
  })
  await updateProjectGlossary(dir, { XFCE: [] }, ["pardus"])
  expect((await saved()).pelmor.glossary).toEqual({ XFCE: [] })
  await updateProjectGlossary(dir, {}, ["XFCE"])
  expect((await saved()).pelmor).toEqual({ export: { main: {} } })
})

test("a package.json with a mistake costs no transcription, and is never written over", async () => {
  await writeFile(file(), "{ not json")
  expect(await readProjectGlossary(dir)).toEqual({ Debian: ["deb ee an"] })
  await expect(updateProjectGlossary(dir, { XFCE: [] }, [])).rejects.toThrow("did not change it.")
  expect(await readFile(file(), "utf8")).toBe("{ not json")
})

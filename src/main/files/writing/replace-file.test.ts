import type * as fs from "node:fs"
import { chmodSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { sentenceOf } from "../../../shared/text/plain-words"
import { removeFile, replaceFile } from "./replace-file"

/** What a person does right after each look that is taken at a file, which no timing could hit. */
const meanwhile = vi.hoisted(() => [] as (() => void)[])
const disk = vi.hoisted(() => ({ knowsLinks: true, isLocked: false }))

vi.mock("node:fs", async (original) => {
  const real = await original<typeof fs>()
  const readFileSync = (...args: Parameters<typeof real.readFileSync>) => {
    const text = real.readFileSync(...args)
    meanwhile.shift()?.()
    return text
  }
  const linkSync: typeof real.linkSync = (...args) => {
    if (!disk.knowsLinks) throw Object.assign(new Error("not permitted"), { code: "EPERM" })
    real.linkSync(...args)
  }
  return { ...real, readFileSync, linkSync }
})

vi.mock("fs-native-extensions", async (original) => {
  const real = await original<{ swapSync(from: string, to: string): void }>()
  const swapSync = (from: string, to: string) => {
    if (disk.isLocked) throw Object.assign(new Error("operation not permitted"), { code: "EPERM" })
    real.swapSync(from, to)
  }
  return { swapSync }
})

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "pelmor-replace-"))
  file = join(folder, "index.tsx")
  writeFileSync(file, "as read")
})
afterEach(() => rmSync(folder, { recursive: true }))

const save = (text: string) => () => writeFileSync(file, text)
const saveOver = (text: string) => () => {
  writeFileSync(join(folder, "new"), text)
  renameSync(join(folder, "new"), file)
}

test.each([
  ["nobody", [], true, "edited"],
  ["someone saves in place", [save("theirs")], false, "theirs"],
  ["someone saves over the file", [saveOver("theirs")], false, "theirs"],
  ["someone saves twice", [saveOver("theirs"), saveOver("theirs, later")], false, "theirs, later"],
  ["someone saves three times", [save("1"), saveOver("2"), saveOver("3")], false, "3"],
  ["someone saves and goes", [save("theirs"), () => rmSync(file)], false, "theirs"],
])("between the look and the exchange: %s", async (_name, saves, replaced, after) => {
  chmodSync(file, 0o640)
  meanwhile.push(...saves)
  expect(await replaceFile(file, "edited", "as read")).toBe(replaced)
  expect(readFileSync(file, "utf8")).toBe(after)
  expect(readdirSync(folder)).toEqual(["index.tsx"])
  if (replaced) expect(statSync(file).mode & 0o777).toBe(0o640)
})

test("of a file that is locked people hear by its name", async () => {
  disk.isLocked = true
  const failure = await replaceFile(file, "edited", "as read").catch(sentenceOf)
  disk.isLocked = false
  expect([failure, readFileSync(file, "utf8")]).toEqual([`Pelmor is not allowed to use ${file}.`, "as read"])
})

test.each([
  ["nobody", [], undefined],
  ["someone saves in place", [save("theirs")], "theirs"],
  ["someone saves over the file", [saveOver("theirs")], "theirs"],
  ["someone saves twice", [saveOver("theirs"), save("theirs, later")], "theirs, later"],
])("between the look and the removal: %s", (_name, saves, after) => {
  meanwhile.push(...saves)
  expect(removeFile(file, "as read")).toBe(after === undefined)
  expect(readdirSync(folder)).toEqual(after === undefined ? [] : ["index.tsx"])
  if (after) expect(readFileSync(file, "utf8")).toBe(after)
})

test.each([true, false])(
  "a new file never takes the place of one that has come since; links: %s",
  async (knowsLinks) => {
    disk.knowsLinks = knowsLinks
    const fresh = join(folder, "overrides.json")
    expect(await replaceFile(fresh, "{}", null)).toBe(true)
    expect(await replaceFile(fresh, "[]", null)).toBe(false)
    rmSync(file)
    expect(await replaceFile(file, "edited", "as read")).toBe(false)
    expect(readdirSync(folder)).toEqual(["overrides.json"])
    expect(readFileSync(fresh, "utf8")).toBe("{}")
  },
)

/*
 * Checks two ways of reading JSON against each other. The first test hands text straight to the
 * strict parser and pins its whole message; the second rewrites one file in a fresh temporary
 * folder and, after each state, runs the lenient and the strict reader on it.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { parseJsonStrict, readJson } from "./json"
import { readForWriting } from "./read-saved"

let folder: string
let file: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-json-"))
  file = join(folder, "settings.json")
})
afterEach(() => rm(folder, { recursive: true }))

test.each([
  ["a comma too many", '{\n  "a": 1,\n  "b": 2,\n}', " at line 4 (Expected double-quoted property name)"],
  ["more after the end", '{}\n\n"more"', " at line 3 (Unexpected non-whitespace character after JSON)"],
  ["no position known", '{\n  "a": [1,\n  ]\n}', " (Unexpected token ']')"],
  ["a word cut short", '{\n  "a": tru\n}', " (Unexpected token ' ')"],
  ["an end too early", '{"a": [', " (Unexpected end of JSON input)"],
])("a syntax error is one sentence: %s", (_name, text, fault) => {
  expect(() => parseJsonStrict(text, "a.json", {})).toThrow(
    expect.objectContaining({
      code: "invalid-input",
      message: `a.json has a syntax error${fault}; fix it and try again. Pelmor did not change it.`,
    }),
  )
})

test("what is missing, blank or broken reads as the fallback only where nothing is written back", async () => {
  // Null for no file becomes blank text, which the parser answers with the fallback.
  const readStrictly = async (path: string) => parseJsonStrict((await readForWriting(path)) ?? "", path, "none")
  const read = () => Promise.allSettled([readJson(file, "none"), readStrictly(file)])
  expect(await read()).toMatchObject([{ value: "none" }, { value: "none" }])
  await writeFile(file, " \n")
  expect(await read()).toMatchObject([{ value: "none" }, { value: "none" }])
  await writeFile(file, "{,}")
  expect(await read()).toMatchObject([{ value: "none" }, { reason: { code: "invalid-input" } }])
  await writeFile(file, '\uFEFF{"a":1}')
  expect(await read()).toMatchObject([{ value: { a: 1 } }, { value: { a: 1 } }])
  // In latin1 the letter is the single byte FC, which UTF-8 never contains, so decoding fails
  // before any parsing.
  await writeFile(file, Buffer.from('{"a":"\u00fc"}', "latin1"))
  expect((await read())[1]).toMatchObject({ reason: { code: "unsupported" } })
  await expect(readStrictly(folder)).rejects.toMatchObject({ code: "EISDIR" })
})

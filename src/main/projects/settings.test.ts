/*
 * Checks that settings in an app-owned key of package.json can be read and changed one at a time,
 * with malformed entries dropped on reading and the settings beside them kept.
 */
import { expect, test } from "vitest"
import { glossarySetting, usedSkills, withGlossary, withUsedSkill } from "./settings"

test("skills are turned on and off beside the settings of others", () => {
  const pkg = { name: "trip", pelmor: { export: { main: {} } }, main: "index.tsx" }
  const on = withUsedSkill(withUsedSkill(pkg, "reels", true), "captions", true)
  // Compared as text because `toEqual` ignores key order: skills land behind `export`, and
  // `pelmor` stays between `name` and `main`.
  expect(JSON.stringify(on)).toBe(
    '{"name":"trip","pelmor":{"export":{"main":{}},"skills":["reels","captions"]},"main":"index.tsx"}',
  )
  expect(withUsedSkill(withUsedSkill(on, "reels", false), "captions", false)).toEqual(pkg)
  expect(usedSkills({ pelmor: { skills: ["a", "Bad", "b", "a", 3] } })).toEqual(["a", "b"])
  expect(() => withUsedSkill(pkg, "../x", true)).toThrow('"../x" is not a skill name.')
})

test("a glossary keeps what can be used of it", () => {
  const pkg = {
    pelmor: { skills: ["a"], glossary: { " LibreOffice ": ["libre office", "Libre-Office", 3, "leeb"], "?": [] } },
  }
  expect(glossarySetting(pkg)).toEqual({ LibreOffice: ["leeb"] })
  // An empty glossary takes its key away and leaves no `{}`.
  expect(withGlossary(pkg, {})).toEqual({ pelmor: { skills: ["a"] } })
})

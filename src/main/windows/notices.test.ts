/*
 * Looks up each of package.json's `dependencies` among the name-like words of the notices.
 */
import { readFile } from "node:fs/promises"
import { expect, test } from "vitest"

test("the notices name every package that the app comes with", async () => {
  const notices = await readFile("resources/docs/NOTICE.md", "utf8")
  const named = new Set(notices.match(/[@\w][\w@/*-]*/g))
  const { dependencies } = JSON.parse(await readFile("package.json", "utf8"))
  const missing = Object.keys(dependencies).filter((name) => !named.has(name) && !named.has(name.replace(/\/.*/, "/*")))
  expect(missing).toEqual([])
})

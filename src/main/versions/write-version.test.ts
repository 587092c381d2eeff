/*
 * Checks which rewrites planRewrites plans between two sets of texts, above all when a path that
 * only the current set holds is removed.
 */
import { expect, test } from "vitest"
import { planRewrites } from "./write-version"

const texts = (count: number) => new Map(Array.from({ length: count }, (_, n) => [`${n}.md`, "text"]))

test("a version that its limits cut short removes nothing", () => {
  const now = new Map([...texts(5000), ["0.md", "changed"], ["z.md", "left out of the version"]])
  const change = { path: "0.md", expect: "changed", text: "text" }
  // With 5000 texts the version counts as perhaps cut short, so z.md stays. With 4999 it is whole,
  // and both extra files go.
  expect(planRewrites(now, texts(5000))).toEqual([change])
  expect(planRewrites(now, texts(4999))).toEqual([
    change,
    { path: "4999.md", expect: "text", text: null },
    { path: "z.md", expect: "left out of the version", text: null },
  ])
  // Together these are 16 bytes short of 64 MiB, which already counts as cut short.
  const long = new Map(Array.from({ length: 16 }, (_, n) => [`${n}.md`, "x".repeat(4 * 1024 * 1024 - 1)]))
  expect(planRewrites(new Map([...long, ["z.md", "left out"]]), long)).toEqual([])
})

test("what was published stays so in every version", () => {
  const published = new Map([["publish.json", "{}"]])
  expect([planRewrites(published, texts(0)), planRewrites(texts(0), published)]).toEqual([[], []])
})

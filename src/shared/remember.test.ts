/*
 * Counts how often the wrapped function really runs, to tell remembered answers from new ones.
 */
import { expect, test } from "vitest"
import { remember } from "./remember"

test("the same inputs are worked on once, and a failure only stays where it is theirs", async () => {
  const asked: string[] = []
  const read = remember(
    async ({ path }: { path: string; version: number }) => {
      asked.push(path)
      if (path === "gone") throw new Error("busy")
      if (path === "bad") throw new RangeError("damaged")
      return asked.length
    },
    { most: 2, isVerdict: (error) => error instanceof RangeError },
  )
  // Both calls come before either settles, so they share one promise.
  const both = [read({ path: "a", version: 1 }), read({ version: 1, path: "a" })]
  expect(await Promise.all(both)).toEqual([1, 1])
  expect(await read({ path: "a", version: 2 })).toBe(2)
  // "gone" is forgotten and tried again, "bad" is kept. The first "gone" is a third entry, which
  // pushes out version 1 of "a".
  for (const path of ["gone", "gone", "bad", "bad"]) await expect(read({ path, version: 1 })).rejects.toThrow()
  expect(asked).toEqual(["a", "a", "gone", "gone", "bad"])
  // Only so many are kept.
  expect(await read({ path: "a", version: 1 })).toBe(6)
})

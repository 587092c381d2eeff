/*
 * Checks which typed branch names are refused, and with which message, and which spellings count
 * as one existing branch.
 */
import { expect, test } from "vitest"
import { branchNamed, branchNameError, refName } from "./branch-name"

test.each([
  ["loud cut", null],
  ["Überblick 2.1_b-c", null],
  ["मुख्य", null],
  ["x".repeat(60), null],
  ["x".repeat(61), "Keep"],
  ["", "Give"],
  ["   ", "Give"],
  ...["../x", "a..b", "a.", "a. ", "a.lock", " x", "a/b", "-a", "a\nb", "a~1", "@{-1}"].map((name) => [name, "Use"]),
] as [string, string | null][])("the branch name %j is refused with %j", (name, refusal) => {
  const error = branchNameError(name)
  // A string given to `toMatch` need only occur somewhere in the message.
  if (refusal) expect(error).toMatch(refusal)
  else expect(error).toBeNull()
})

test("a name is taken in every spelling that a disk may take for the same", () => {
  expect(refName("  loud   cut ")).toBe("loud-cut")
  const branches = ["main", "caf\u00e9"]
  // `e` plus U+0301 composes to `é` before the comparison, but a plain `e` stays another name.
  expect(["main", "Main", "cafe\u0301", "CAFÉ", "cafe"].map((name) => branchNamed(name, branches))).toEqual([
    "main",
    "main",
    "caf\u00e9",
    "caf\u00e9",
    undefined,
  ])
})

/*
 * Checks how a stamp is made and which known sources count as stale.
 */
import { expect, test } from "vitest"
import { fileStamp, staleSources } from "./stamp"

test("sources are read again when their file changed, came or went", () => {
  expect(fileStamp({ size: 1024, mtimeMs: 5000.6 })).toBe("1024-5001")
  // "unanswered" and "constructor" get no answer, so they stay; a plain lookup would find the
  // inherited `constructor` and report it.
  const known = new Map([
    ["same", "1-2"],
    ["came", null],
    ["changed", "3-4"],
    ["went", "3-4"],
    ["unanswered", "5-6"],
    ["constructor", "5-6"],
  ])
  const now = { same: "1-2", came: "7-8", changed: "9-9", went: null }
  expect(staleSources(known, now)).toEqual(["came", "changed", "went"])
})

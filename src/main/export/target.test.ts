/*
 * Pins down how a path and the settings agree on a format, and where a scene's file lands for a
 * given path or none.
 */
import { homedir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { exportTarget, normalizeConfig } from "./target"

test("a file's extension is its format", () => {
  expect(normalizeConfig({ format: "mov" }, "/x/a.WAV").format).toBe("wav")
  expect(normalizeConfig({ format: "mov" }, "/x/a").format).toBe("mov")
  expect(() => normalizeConfig({}, "/x/a.txt")).toThrow('"/x/a.txt" needs a container extension: .mp4, .mov')
  // Without a path the setting itself is checked; the cast only gets it past the type checker.
  expect(() => normalizeConfig({ format: "avi" as "mp4" })).toThrow('Unknown export format "avi"')
})

// A "~" counts as home only at the start.
test.each([
  [undefined, "/project/exports/-..-x.mp4"],
  ["cuts/a.mov", "/project/exports/cuts/a.mov"],
  ["~/Desktop/promo.mp4", join(homedir(), "Desktop/promo.mp4")],
  ["/tmp/~/a.mp4", "/tmp/~/a.mp4"],
])("a scene named ../../x, exported to %s, becomes %s", async (given, path) => {
  expect(await exportTarget("/project", "../../x", "mp4", given)).toBe(path)
})

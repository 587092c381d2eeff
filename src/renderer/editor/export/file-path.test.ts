/*
 * Checks how an export's path is built, changes with the format, and is shortened for display. The
 * paths are plain strings in both separator styles, so no disk is touched.
 */
import { expect, test } from "vitest"
import { defaultStem, ellipsizeStart, fileName, folderOf, pathForFormat, settledPath, withExtension } from "./file-path"

test.each([
  ["/x/exports/Trailer.mp4", "webm", "/x/exports/Trailer.webm"],
  ["C:\\films\\My film", "mov", "C:\\films\\My film.mov"],
  ["/x/Ep 1.2", "mp4", "/x/Ep 1.2.mp4"],
  ["/tmp/cut.mov", "vtt", "/tmp/cut.vtt"],
  ["", "mp4", "export.mp4"],
] as const)("%s as %s", (path, format, expected) => {
  expect(withExtension(path, format)).toBe(expected)
})

test("a name that only made room for another file goes back in a new format", () => {
  const keptBoth = { chosen: "/p/Promo.mp4", numbered: "/p/Promo 2.mp4" }
  // This path equals the numbered one, so the chosen name returns; "Take 2" merely looks numbered
  // and keeps its 2.
  expect(pathForFormat("/p/Promo 2.mp4", keptBoth, "webm")).toBe("/p/Promo.webm")
  expect(pathForFormat("/p/Take 2.mp4", keptBoth, "mov")).toBe("/p/Take 2.mov")
})

test("the path follows the settings, on any system", () => {
  expect(settledPath("/p/exports/a.mp4", { format: "webm" }, "")).toBe("/p/exports/a.webm")
  const stem = defaultStem("C:\\films\\one", "A: film", "Ep 1.2")
  expect(settledPath("", {}, stem)).toBe("C:\\films\\one\\exports\\A- film-Ep 1.2.mp4")
  expect([fileName(stem), folderOf(stem)]).toEqual(["A- film-Ep 1.2", "C:\\films\\one\\exports"])
})

test("no title is too long for a disk, in any script", () => {
  // The first title alone is 80 characters of three bytes, 240 in all, so it has to be cut.
  const stem = fileName(defaultStem("/films/one", "灯塔".repeat(40), "👩🏽‍🚀".repeat(20)))
  expect(Buffer.byteLength(stem)).toBeLessThanOrEqual(180)
  expect(stem).toMatch(/^(灯塔)+-?(👩🏽‍🚀)*$/u)
})

test.each([
  ["/short.mp4", 500, "/short.mp4"],
  ["/a/long/way/to/the/file.mp4", 100, "…/file.mp4"],
  ["ab😀cd", 40, "…😀cd"],
  ["abc", 5, "…"],
])("the end of %s in %i pixels", (text, width, expected) => {
  // Ten pixels a character: "…😀cd" is exactly 40 wide and fits, while the lone "…" comes back even
  // where it doesn't.
  expect(ellipsizeStart(text, width, (part) => [...part].length * 10)).toBe(expected)
})

/*
 * Checks the pure helpers behind the project list: the two sort orders, the facts and opening
 * label of a row, and the shortening of paths under the home folder.
 */
import { expect, test, vi } from "vitest"
import { openedLabel, rowFacts } from "./row-facts"
import { sortProjects } from "./sort-projects"

// Static imports are evaluated before this line, so `../projects` is loaded by a dynamic import,
// which finds the stubbed global in place.
vi.stubGlobal("pelmor", {})
const { homePath } = await import("../projects")

test("the list is sorted as people look for names, with those never opened last", () => {
  // A time of 0 and a missing one both count as never opened, so those three rows tie and fall
  // back to name order.
  const rows = [
    { name: "proj10 copy", openedAt: 0 },
    { name: "Old", openedAt: 100 },
    { name: "proj9 copy" },
    { name: "New", openedAt: 300 },
    { name: "élan", openedAt: 0 },
  ]
  const names = (sort: "opened" | "name") => sortProjects(rows, sort).map(({ name }) => name)
  expect(names("opened")).toEqual(["New", "Old", "élan", "proj9 copy", "proj10 copy"])
  expect(names("name")).toEqual(["élan", "New", "Old", "proj9 copy", "proj10 copy"])
})

test("a row tells what the editor last saw, and on which day", () => {
  const summary = { width: 3840, height: 2160, fps: 30000 / 1001, duration: 16.4 }
  expect(rowFacts({ summary })).toEqual(["3840 × 2160", "16:9", "29.97 fps", "0:16"])
  const at = (day: number, hour: number, minute = 0) => new Date(2026, 10, day, hour, minute).getTime()
  const opened = (time: number) => openedLabel(time, at(12, 0, 5), "en-GB")
  // Calendar days count, not hours: 23:59 was only six minutes before this "now" of 12 November,
  // 0:05, yet it is yesterday.
  expect([opened(at(12, 0, 1)), opened(at(11, 23, 59)), opened(at(10, 23))]).toEqual([
    "Opened today, 0:01",
    "Opened yesterday, 23:59",
    "Opened 10 Nov 2026",
  ])
})

// The `meg` case makes sure that the home folder matches only as a whole folder name, not as a
// mere prefix.
test.each([
  ["/Users/me/Pelmor", "/Users/me/", "~/Pelmor"],
  ["/Users/me", "/Users/me", "~"],
  ["/Users/meg/Pelmor", "/Users/me", "/Users/meg/Pelmor"],
  ["C:\\Users\\me\\Films", "C:\\Users\\me", "~\\Films"],
  ["/films", undefined, "/films"],
])("%s reads, with the home folder %s, as %s", (path, home, shown) => {
  expect(homePath(path, home)).toBe(shown)
})

/*
 * Feeds single clicks to pickRows over the fixed order a to d and compares the whole result, so a
 * wrong anchor or a wrong order of the picked keys fails a case just as a wrong set does.
 */
import { expect, test } from "vitest"
import { pickRows } from "./pick-rows"

// In the last case the range from a to b is added behind the d already picked, which gives d, a,
// b: the order of picking, not that of the screen.
test.each([
  ["a click takes one", { picked: ["c"], anchor: "c" }, "b", "", { picked: ["b"], anchor: "b" }],
  ["Shift takes all up to it", { picked: ["b"], anchor: "b" }, "d", "range", { picked: ["b", "c", "d"], anchor: "b" }],
  ["also backwards", { picked: ["b", "c"], anchor: "b" }, "a", "range", { picked: ["a", "b"], anchor: "b" }],
  ["without an anchor just one", { picked: [], anchor: "gone" }, "c", "range", { picked: ["c"], anchor: "c" }],
  ["another key adds", { picked: ["b"], anchor: "b" }, "d", "toggle", { picked: ["b", "d"], anchor: "d" }],
  ["and takes away", { picked: ["b", "d"], anchor: "d" }, "b", "toggle", { picked: ["d"], anchor: "b" }],
  [
    "both keys add all up to it",
    { picked: ["d"], anchor: "a" },
    "b",
    "range toggle",
    { picked: ["d", "a", "b"], anchor: "a" },
  ],
])("%s", (_name, selection, clicked, key, next) => {
  const keys = { isRange: key.includes("range"), isToggle: key.includes("toggle") }
  expect(pickRows(["a", "b", "c", "d"], selection, clicked, keys)).toEqual(next)
})

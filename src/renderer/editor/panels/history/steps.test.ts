/*
 * Checks how far each history state lies from the present one, and which icon a label gets.
 */
import { expect, test } from "vitest"
import { iconOf, stepsOf } from "./steps"

test("each state of history is as many steps away as it takes", () => {
  const state = { canUndo: true, canRedo: true, steps: ["Move", "Split 2 clips"], redoSteps: ["Lift"], trimmed: false }
  expect(stepsOf(state).map(({ label, by }) => [label, by])).toEqual([
    ["Open", -2],
    ["Move", -1],
    ["Split 2 clips", 0],
    ["Lift", 1],
  ])
  // Negating a length of 0 gives -0, which toEqual tells apart from 0, so `by` has to come out as
  // plain 0.
  expect(stepsOf({ ...state, steps: [], redoSteps: [], trimmed: true })).toEqual([{ label: "Oldest kept step", by: 0 }])
})

// "Add Edit", "Ripple delete" and "Move keyframe" each fit two patterns, so these rows hold the
// order of the list in place.
test.each([
  ["Add Edit", "razor"],
  ["Add Blur", "plus"],
  ["Ripple delete", "trash"],
  ["Move keyframe", "cursor"],
  ["Set keyframe value", "diamond"],
  ["Change x", "square"],
])("%s has the icon %s", (label, icon) => expect(iconOf(label)).toBe(icon))

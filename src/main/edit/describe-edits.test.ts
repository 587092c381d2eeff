/*
 * Checks the label of one batch per row, from an empty batch to a kind that has no wording of its
 * own.
 */
import { expect, test } from "vitest"
import type { Edit } from "../../shared/source/edits"
import { describeEdits } from "./describe-edits"

/**
 * Without a second argument `text` is undefined, which the label tells apart from an empty string.
 */
const set = (props: object, text?: string) => ({ kind: "set", source: "a", props, text }) as Edit
const [remove, wrap] = [{ kind: "remove" }, { kind: "wrap" }] as Edit[]

// The label is also the test's name, so the rows for "Change 2 elements" share one.
test.each([
  ["Change view", []],
  ["Change opacity", [set({ opacity: 1 })]],
  ["Change width", [set({ width: 1 })]],
  ["Change size", [set({ width: 1, height: 1 })]],
  ["Change element", [set({ width: 1, height: 1, x: 1 })]],
  ["Edit text", [set({ x: 1 }, "")]],
  ["Change 2 elements", [set({ x: 1 }), set({ x: 1 })]],
  ["Change 2 elements", [set({ x: 1 }), remove]],
  ["Add text", [{ kind: "insert", tag: "text" }]],
  ["Paste element", [{ kind: "insert", jsx: "<a />" }]],
  ["Delete 1 element", [remove]],
  ["Change 2 values", [{ kind: "variable" }, { kind: "variable" }]],
  ["Group", [wrap]],
  ["Edit", [{ kind: "keep" }]],
])("%s", (label, edits) => {
  expect(describeEdits(edits as Edit[])).toBe(label)
})

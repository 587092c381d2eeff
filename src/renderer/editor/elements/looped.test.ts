/*
 * Checks that `isLooped` holds for a keyed node drawn in a loop, directly or through its
 * component, and not for a component used by itself or a node without a key.
 */
import { expect, test } from "vitest"
import { node } from "../../../runtime/scene/test-tree"
import { isLooped } from "./looped"

const KEYED = { __source: "index.tsx:@0", __keyed: "text in main", id: "a" }

test.each([
  ["a loop renders", { ...KEYED, __loop: "index.tsx:~0" }, true],
  ["a component draws in a loop", { ...KEYED, __use: "index.tsx:~Card in main" }, true],
  ["a component draws where it is used", { ...KEYED, __use: "index.tsx:a" }, false],
  ["stands for itself", { __source: "index.tsx:a" }, false],
])("what %s", (_what, props, looped) => {
  expect(isLooped(node("text", props))).toBe(looped)
})

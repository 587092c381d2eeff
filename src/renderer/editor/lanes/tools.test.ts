/*
 * Checks which trim a press on a clip's end starts: stretch ignores the modifier keys, which turn
 * a selecting tool's trim into ripple or roll.
 */
import { expect, test } from "vitest"
import { type Tool, trimKind } from "./tools"

test.each([
  ["move", false, false, "trim"],
  ["move", true, false, "ripple"],
  ["rect", true, true, "roll"],
  ["stretch", true, true, "stretch"],
  ["razor", false, false, undefined],
] satisfies [Tool, boolean, boolean, string | undefined][])(
  "a press on a clip's end with %s (mod %s, shift %s): %s",
  (tool, mod, shift, kind) => {
    expect(trimKind(tool, mod, shift)).toBe(kind)
  },
)

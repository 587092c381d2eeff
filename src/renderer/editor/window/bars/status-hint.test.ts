/*
 * Checks the way from a key event to the sentence with plain objects, without a page. `isMac` is
 * passed in each call, so the result does not depend on the machine.
 */
import { expect, test } from "vitest"
import { modifiersAfter, statusHint } from "./status-hint"

test("the status bar follows the tool and the keys that are held", () => {
  const isMac = true
  const command = { key: "Meta", metaKey: true, shiftKey: false, altKey: false, ctrlKey: false }
  // Gives shift and mod, which together pick the first row for the move tool.
  const held = modifiersAfter({ ...command, type: "keydown", shiftKey: true }, isMac)
  expect(statusHint({ tool: "move", held, isMac })).toBe("Cmd+Shift-drag a clip edge to roll the edit.")
  expect(statusHint({ tool: "razor", held, isMac, isSnapping: false })).toMatch(/and Cmd turns snapping on for the cut/)
  // The key that is let go decides, though the event still carries its flag.
  expect(modifiersAfter({ ...command, type: "keyup" }, isMac).mod).toBe(false)
  expect(statusHint({ tool: "razor", spaceHand: true, held, isMac })).toMatch(/^Drag to scroll/)
})

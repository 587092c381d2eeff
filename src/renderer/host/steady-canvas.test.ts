/*
 * Runs `jumpAround` in a drawing page and compares the colour shown at each named moment with the
 * one expected there.
 */
import { expect, test } from "vitest"
import { openDrawingPage } from "../gallery/test-drawing-page"
import type { steadyPage } from "./test-host/steady-page"

const [RED, LIME, BLUE, BLACK] = ["255,0,0", "0,255,0", "0,0,255", "0,0,0"]

test("a paused monitor shows its last frame until the next one has its pictures, and waits once for what doesn't come", async () => {
  const page = await openDrawingPage<typeof steadyPage>("src/renderer/host/test-host/steady-page.ts")
  const shown = await page.ask("jumpAround")
  // Closed before the comparison, so a mismatch leaves no page open.
  await page.close()
  // Blue outlasts the jump until the wait runs out; what was given up then delays no later frame.
  expect(shown).toEqual({
    first: RED,
    "after a jump": RED,
    "with its picture": BLUE,
    "before one that never comes": BLUE,
    "a second later": BLACK,
    "at once the next time": BLACK,
    "when it comes after all": LIME,
    "before its next picture": RED,
    "while it plays": BLACK,
    "paused again": RED,
  })
})

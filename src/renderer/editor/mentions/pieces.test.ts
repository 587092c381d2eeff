/*
 * Writes each piece as a short string and joins them with "|", so that one line shows the cuts:
 * "^" is the typing place, "!" a broken mention, and a kind stands before its text.
 */
import { expect, test } from "vitest"
import { piecesOf } from "./pieces"

test.each([
  ["Use #my-skill, see @a.md.", undefined, "Use |skill:#my-skill|, see |file:@a.md|."],
  ["Use #pel now", 4, "Use |^|skill:#pel| now"],
  ["Use @", 4, "Use |^|@"],
  ["#nope", undefined, "!skill:#nope"],
  ["# Heading #facc15", undefined, "# Heading #facc15"],
])("%s", (text, typedAt, drawn) => {
  const pieces = piecesOf(text, (raw) => raw === "#nope", typedAt)
  const words = pieces.map((piece) => {
    if ("marker" in piece) return "^"
    return `${piece.isBroken ? "!" : ""}${piece.kind ? `${piece.kind}:` : ""}${piece.text}`
  })
  expect(words.join("|")).toBe(drawn)
})

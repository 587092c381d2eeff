/*
 * Checks the pure helpers that draw workspaces and name accounts, with examples of ordinary, blank
 * and rejected input.
 */
import { expect, test } from "vitest"
import { isEmoji } from "../../../../shared/workspace-look"
import { accountName, EMOJI, initial, isHandle, lastGrapheme, TINTS, tint } from "./identity"

test("an icon is one character as people see it", () => {
  // What looks like one character may be several code points: "👍🏽" is a hand and a skin tone, "🇮🇳"
  // two regional letters.
  const whole = ["🔥", "👍🏽", "🇮🇳", "1️⃣", "❤️", "🧑‍💻"]
  expect(whole.filter(isEmoji)).toEqual(whole)
  expect(["a", "Z", "1", "か", "-"].filter(isEmoji)).toEqual([])
  expect(["🎬🔥", "x👍🏽 ", " "].map(lastGrapheme)).toEqual(["🔥", "👍🏽", ""])
  // The first 24 rules out duplicates, the second an offered emoji that the picker itself would
  // refuse.
  expect([new Set(EMOJI).size, EMOJI.filter(isEmoji).length]).toEqual([24, 24])
})

// For "ab" the sum is 97 * 31 + 98 = 3105, and 3105 % 8 is 1: the second tint.
test("without one stands the first letter, on a colour that stays", () => {
  expect(["tech channel", "éclair", " "].map(initial)).toEqual(["T", "É", "W"])
  // The sum of 31 times what came before and the next letter, in 32 bits.
  expect(tint("ab")).toBe(TINTS[(97 * 31 + 98) % 8])
  // Twelve characters overflow 32 bits, yet the index must stay within the palette.
  expect(TINTS).toContain(tint("k3j9x0a7b2c1"))
  expect(TINTS).not.toContain(tint(undefined))
})

test("an account is read by its handle or its address", () => {
  expect(accountName({ url: "https://www.youtube.com/@tech", handle: "tech" })).toBe("@tech")
  expect(accountName({ url: "HTTPS://www.example.com/us/" })).toBe("example.com/us")
  const handles = ["@tech", "@john.doe", "johndoe", "john_doe-2"]
  expect([...handles, "youtube.com/@tech", "https://x.com/a", "john.doe", "a b"].filter(isHandle)).toEqual(handles)
})

/*
 * Checks how bindings match key presses and how they are written as shortcuts. Presses are plain
 * objects built from short texts, so no browser event is needed, and bindings are split from
 * strings at their spaces.
 */
import { expect, test } from "vitest"
import { formatKeys } from "./labels"
import { type KeyPress, keysMatch, pressed } from "./match"

/**
 * The last word is the key as typed, and the words before it are the modifiers held: "Alt Meta µ"
 * types "µ" with two held.
 */
const press = (text: string, code = "", key = text.split(" ").at(-1)!): KeyPress => ({
  key,
  code,
  shiftKey: text.includes("Shift"),
  altKey: text.includes("Alt"),
  metaKey: text.includes("Meta"),
  ctrlKey: text.includes("Ctrl"),
})

// "v !mod" fails on Alt+√ because Alt is held on a letter key and the binding doesn't name it. The
// row number in the title tells apart rows with the same keys.
test.each([
  ["z mod !shift", press("Ctrl z", "KeyZ"), true],
  ["z mod !shift", press("Meta Shift z", "KeyZ"), false],
  ["v !mod", press("Alt √", "KeyV"), false],
  ["m mod !shift alt", press("Alt Meta µ", "KeyM"), true],
  ["m !mod !shift !alt", press("Alt Meta µ", "KeyM"), false],
  ["arrowleft", press("Alt ArrowLeft", "ArrowLeft"), true],
  // A digit is the key at its place, whatever the keyboard's language types there.
  ["1 shift !alt", press("Shift +", "Digit1"), true],
  ["1 mod", press("Meta &", "Digit1"), true],
  ["1 shift !alt", press("&", "Digit1"), false],
  ["- !mod", press("Shift -", "Minus"), true],
  // A letter is the one that is printed on the key, or the one at its place where that is of another script.
  ["q !mod !shift alt", press("Alt q", "KeyA"), true],
  ["a !mod !shift alt", press("Alt q", "KeyA"), false],
  ["z mod !shift", press("Ctrl я", "KeyZ"), true],
])("%s and a press (%#)", (keys, event, isMatch) => {
  expect(keysMatch(keys.split(" "), event)).toBe(isMatch)
})

test("what a key types comes before its place", () => {
  // "7" stands first on purpose: a search that went by the order of bindings would pick it for the
  // press that types "/".
  const bindings = ["7 shift !alt", "/ !mod"].map((keys) => ({ keys: keys.split(" ") }))
  const found = (event: KeyPress) => pressed(bindings, event, () => true)?.keys[0]
  expect([found(press("Shift /", "Digit7")), found(press("Shift &", "Digit7"))]).toEqual(["/", "7"])
})

test.each([
  ["z mod shift", "⇧⌘Z", "Ctrl+Shift+Z"],
  ["q !mod !shift !alt", "Q", "Q"],
  ["backspace alt", "⌥⌫", "Alt+Backspace"],
  ["arrowleft shift", "⇧←", "Shift+←"],
])("%s is written %s or %s", (keys, mac, other) => {
  // The system is passed both ways, so the result doesn't depend on the machine that runs the
  // test.
  expect([formatKeys(keys.split(" "), true), formatKeys(keys.split(" "), false)]).toEqual([mac, other])
})

/*
 * Pins down how text is made speakable for a voice that reads by a word list, from single numbers
 * through unknown words to whole texts. One tiny lexicon serves most of the tests, and what it
 * lacks matters as much as what it has: a word missing from it is what sets off spelling out,
 * guessing or a new entry.
 */
import { expect, test } from "vitest"
import { engineText, hasSound } from "./engine-text"
import { guessPhonemes } from "./guess-phonemes"
import { lexiconLines } from "./lexicon"
import { cardinal, numberWords, year } from "./number-words"
import { lexiconPronounce } from "./pronounce"
import { spokenForm } from "./spoken-form"

/**
 * Undefined stays undefined, so a table can tell "not handled here" from words.
 */
const said = (words?: string[]) => words?.join(" ")

// "12s" fits the number pattern but is no year, so its plural ending rules it out, while "1990s"
// passes.
test.each([
  ["1204000", "one million two hundred four thousand"],
  ["0", "zero"],
  ["1st", "first"],
  ["23rd", "twenty third"],
  ["40th", "fortieth"],
  ["$4.2M", "four point two million dollars"],
  ["50%", "fifty percent"],
  ["12,500", "twelve thousand five hundred"],
  ["2026", "twenty twenty six"],
  ["1990s", "nineteen nineties"],
  ["$4K", "four thousand dollars"],
  ["4K", undefined],
  ["v2", undefined],
  ["12s", undefined],
])("%s is said %s", (token, words) => expect(said(numberWords(token))).toBe(words))

// 1905 splits into 19 and 5, and a rest below ten gets "oh"; 2005 is read as a plain number.
test("years and very long numbers", () => {
  expect([1900, 1905, 2005].map((n) => said(year(n)))).toEqual([
    "nineteen hundred",
    "nineteen oh five",
    "two thousand five",
  ])
  // From 1e15 on digits are read singly, hence 16 words for 16 digits.
  expect(cardinal("1234567890123456")).toHaveLength(16)
})

const NUMBERS =
  "zero one two three four five six seven eight nine ten twenty thirty point nineteen thousand percent dollars"
/**
 * Only "room" has real phonemes, with a stress mark that guessing must remove when it reuses them.
 */
const lexicon = new Map(
  [...`hello well known room the and or at js node don't ${NUMBERS}`.split(" "), ..."abcdefghijklmnopqrstuvwxyz"].map(
    (word) => [word, word === "room" ? "ɹ ˈ u m" : "x"],
  ),
)

// Undefined means that the engine copes by itself: "well-known" splits into two known words, and
// "你好" is not in Latin script.
test.each([
  ["well-known", undefined],
  ["don’t", undefined],
  ["and/or", undefined],
  ["你好", undefined],
  ["GPT-5", "g p t five"],
  ["4K", "four k"],
  ["GPUs", "g p u z"],
  ["$5/month", "five dollars month"],
  ["3.5x", "three point five x"],
  ["10:30", "ten thirty"],
  ["Zorvax's", "zorvax's"],
  ["O’Zorv", "o'zorv"],
])("%s is read %s", (word, words) => expect(said(spokenForm(word, lexicon)?.say)).toBe(words))

test("an unknown word sounds as it is spelled and as the words in it, with one stress", () => {
  // "room" counts as one piece, so z, e, d, room beats spelling out every letter; the stress then
  // goes before the first vowel.
  expect(guessPhonemes("zedroom", lexicon)).toBe("z ˈ ɛ d ɹ u m")
  expect(spokenForm("café", lexicon)?.entries).toEqual({ café: "k ˈ æ f A" })
  expect(guessPhonemes("cube", lexicon)).toBe("k ˈ u b")
})

test("what is too long for a word is left as it is, and holds nobody up", { timeout: 20_000 }, () => {
  // Each part makes a word of about 200,000 characters, far over the limit of 200, at which
  // spokenForm gives up before its costlier steps.
  const long = ["a", "a's", "ab-", "7"].map((part) => part.repeat(200_000 / part.length)).join(" ")
  expect(lexiconPronounce(long, lexicon)).toEqual({ pronounce: {}, entries: {}, approximated: [] })
})

test("a whole text is made speakable, and the user's respellings win", () => {
  const { pronounce, entries, approximated } = lexiconPronounce(
    "Hello Zorvax, in “2026” with GPT-5 (and Kubernetes).",
    lexicon,
    { Kubernetes: "koo node" },
  )
  // "Zorvax" is absent because it is read as written and needs only an entry.
  expect(pronounce).toEqual({ Kubernetes: "koo node", 2026: "twenty twenty six", "GPT-5": "g p t five" })
  expect(Object.keys(entries)).toEqual(["koo", "zorvax", "in", "with"])
  expect(approximated).toEqual(["Kubernetes", "Zorvax", "in", "with"])
  expect(lexiconLines({ in: "ɪ n" })).toBe("in ɪ n\n")
  // The first number is skipped by the option, the second because its word holds Chinese letters.
  expect(lexiconPronounce("Hello 2026 你好2026", lexicon, {}, { ownNumbers: true }).pronounce).toEqual({})
})

test.each([
  ["“Hello” (at) the room—and/or node.", "Hello at the room, and or node."],
  ["Don’t - AT&T's 'room'", "Don't, AT and T's room"],
  ["well-known: 你好，", "well-known: 你好，"],
])("the engine gets %s as %s", (text, plain) => expect(engineText(text)).toBe(plain))

test("a text without a word that the voice knows is found before it is sent", () => {
  expect(["Привет мир", "— …", "Hello мир"].map((text) => hasSound(text, lexicon))).toEqual([false, false, true])
})

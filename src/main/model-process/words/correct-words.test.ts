/*
 * Pins how glossary terms replace heard words: which spellings match, what times the written words
 * get, and how glossaries are cleaned and joined. The heard words are built from plain text on a
 * one-second grid, so expected times can be read off word positions.
 */
import { expect, test } from "vitest"
import { cleanGlossary, type Glossary, mergeGlossaries, withoutTerms } from "../../../shared/text/glossary"
import { correctWords, timedCorrections } from "./correct-words"

/**
 * Word `i` lasts from second `i` to `i + 1`, all by one speaker, so a lost speaker shows up after
 * a correction.
 */
const heard = (text: string) =>
  text.split(" ").map((text, i) => ({ text, startUs: i * 1e6, endUs: (i + 1) * 1e6, speaker: "A" }))

// In the vowel case, "kubanto" differs from "kubuntu" in two letters and stays, while "kubantu"
// and "kobuntu" differ in one vowel each.
test.each<[string, Glossary, string, string]>([
  ["a term that was heard apart", { LibreOffice: [] }, "use Libre Office. now", "use LibreOffice. now"],
  ["no short term out of two words", { Into: [] }, "in to", "in to"],
  [
    "a term of two words that was heard as one",
    { "Ada Lovelace": ["adalovelace"] },
    "by Adalovelace,",
    "by Ada Lovelace,",
  ],
  ["what it may sound like, also a common word", { Pardus: ["harvest"] }, "the harvest is", "the Pardus is"],
  ["a vowel that was misheard", { Kubuntu: [] }, "on kubanto kubantu kobuntu", "on kubanto Kubuntu Kubuntu"],
  ["no common word a vowel away", { Batton: [] }, "button botton", "button Batton"],
  ["no consonant, and no first letter", { Ubuntu: [] }, "ebuntu ubuktu ubunt", "ebuntu ubuktu ubunt"],
  ["another case", { GNOME: [] }, "a gnome,", "a GNOME,"],
  [
    "names like those of every object",
    { constructor: [], __proto__: [] },
    "Constructor toString",
    "constructor toString",
  ],
])("corrects %s", (_name, glossary, before, after) => {
  const { words } = correctWords(heard(before), glossary)
  expect(words.map(({ text }) => text).join(" ")).toBe(after)
  expect(words.every(({ speaker }) => speaker === "A")).toBe(true)
})

test("a correction has the time of its words, wherever they are aligned later", () => {
  const { words, corrections } = correctWords(heard("so Libre Office. adalovelace"), {
    LibreOffice: [],
    "Ada Lovelace": ["adalovelace"],
  })
  expect(timedCorrections(corrections, words)).toEqual([
    { heard: "Libre Office.", term: "LibreOffice", start: 1, end: 3 },
    { heard: "adalovelace", term: "Ada Lovelace", start: 3, end: 4 },
  ])
  // "adalovelace" filled 3 s to 4 s. Its 11 letters split 3 to 8 between "Ada" and "Lovelace", so
  // "Ada" ends at 3 + 3/11 s.
  expect(words[2]!.endUs).toBe(3_272_727)
  const later = words.map((word) => ({ ...word, startUs: word.startUs + 5e5, endUs: word.endUs + 5e5 }))
  // Corrections hold word positions instead of times, so shifting the words by half a second
  // shifts the result with them.
  expect(timedCorrections(corrections, later)[0]).toMatchObject({ start: 1.5, end: 3.5 })
  // Punctuation after an already correct term is no correction.
  expect(correctWords(heard("LibreOffice."), { LibreOffice: [] }).corrections).toEqual([])
})

test("glossaries are cleaned, joined, and lose terms however these are written", () => {
  const mine = cleanGlossary({ " GNU/Linux ": ["gnu linux", "new linux", 3, "new linux", ""], "!": [], Ada: "no list" })
  expect(mine).toEqual({ "GNU/Linux": ["new linux"], Ada: [] })
  const both = mergeGlossaries(mine, { Ada: ["Eda"], Kiel: [] })
  expect(both).toEqual({ "GNU/Linux": ["new linux"], Ada: ["Eda"], Kiel: [] })
  expect(withoutTerms(both, ["gnu linux", "KIEL"])).toEqual({ Ada: ["Eda"] })
})

/*
 * Covers mentions from finished text to typing: finding them with their offsets, counting repeats
 * once, reading the unfinished one at the caret, and ranking what to offer for it.
 */
import { expect, test } from "vitest"
import { findMentions, type MentionCandidate, matchCandidates, mentionAt, uniqueMentions } from "./mentions"

// Punctuation that ends a sentence stays out of a mention, and colours, headings and mail
// addresses are none.
test.each([
  [
    "Logo @workspace:logos/mark.png, font @shared:fonts/Inter.ttf. Colours #facc15 and #fff.",
    "@workspace:logos/mark.png @shared:fonts/Inter.ttf",
  ],
  [
    "Cut in the #pelmor-clean-edit style (see @notes/brand.md). Topic #3 did well.",
    "#pelmor-clean-edit @notes/brand.md",
  ],
  ["# Heading ## Brand @channel me@example.md #a-/b #Ab @workspace: @shared:!", ""],
])("%s", (text, found) => {
  expect(
    findMentions(text)
      .map(({ raw }) => raw)
      .join(" "),
  ).toBe(found)
  // The end is exclusive and the sign counts: a slice by both offsets gives the raw mention back.
  for (const { raw, start, end } of findMentions(text)) expect(text.slice(start, end)).toBe(raw)
})

test("a mention counts once in several texts", () => {
  const found = uniqueMentions("#a-skill and #a-skill", "#a-skill @x.md")
  expect(found.map(({ raw }) => raw)).toEqual(["#a-skill", "@x.md"])
})

// The start is the sign's index: in "Use #pel" it is 4, and the query runs from 5 to the caret at
// 8. Past a space, nothing is being typed.
test.each<[string, number, ReturnType<typeof mentionAt>]>([
  ["Use #pel", 8, { sign: "#", query: "pel", start: 4 }],
  ["Logo @workspace:lo", 18, { sign: "@", query: "workspace:lo", start: 5 }],
  ["## Goals", 2, undefined],
  ["me@example", 10, undefined],
  ["Use #pel more", 13, undefined],
])("%j at %i", (text, caret, typed) => expect(mentionAt(text, caret)).toEqual(typed))

test("what begins as typed comes first", () => {
  const all: MentionCandidate[] = [
    { kind: "skill", insert: "pelmor-editor" },
    { kind: "skill", insert: "my-captions" },
    { kind: "asset", insert: "workspace:logos/mark.png" },
    { kind: "asset", insert: "shared:fonts/markazi.ttf" },
    { kind: "file", insert: "notes/brand.md" },
  ]
  const offered = (sign: "#" | "@", query: string) => matchCandidates(all, sign, query).map(({ insert }) => insert)
  expect(offered("#", "")).toEqual(["my-captions", "pelmor-editor"])
  expect(offered("#", "cap")).toEqual(["my-captions"])
  // Both file names begin with "mark", so the whole inserted text decides, alphabetically and
  // against the order given.
  expect(offered("@", "mark")).toEqual(["shared:fonts/markazi.ttf", "workspace:logos/mark.png"])
})

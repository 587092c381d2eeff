/*
 * Parses narration scripts into front matter and beats, and composes them back into text. The
 * cases centre on what must survive: words are kept even where the front matter is broken or only
 * looks like front matter.
 */
import { expect, test } from "vitest"
import { composeScript, parseScript } from "./script"

test("paragraphs are beats, with notes beside them and headings between", () => {
  const text = [
    ...["---", "scene: main", "voice: kokoro:af_heart", "target: 90", "pronounce:", "  GPU: gee pee you", "---", ""],
    ...["# Opening", "", "First  line", "> close up", "goes on.", "", "> only a note", "", "* * *", "", "Second."],
  ]
  const { meta, bodyLine, beats } = parseScript(text.join("\r\n"))
  expect([meta, bodyLine]).toEqual([
    { scene: "main", voice: "kokoro:af_heart", target: 90, pronounce: { GPU: "gee pee you" } },
    7,
  ])
  // Lines count from 0 over the whole file, front matter included: "First  line" is the eleventh,
  // so 10. The note standing alone makes no beat and joins no other.
  expect(beats).toEqual([
    { index: 0, text: "First line goes on.", notes: ["close up"], line: 10, endLine: 12 },
    { index: 1, text: "Second.", notes: [], line: 18, endLine: 18 },
  ])
})

// Without a closing fence nothing is front matter, so the body starts at 0 and no error is given.
// Values are taken one by one: '30' becomes a number, while a numeric voice and a blank
// pronunciation are dropped.
test.each([
  ["---\nvoice: [\n---\nHi.", {}, 3, /^The front matter is not valid YAML: /],
  ["---\nvoice: [\nHi.", {}, 0, undefined],
  ["---\ntitle: Trip\n---\nHi.", {}, 3, undefined],
  ["\uFEFF---\r\nvoice: kokoro:af_heart\r\n---\r\nHi.", { voice: "kokoro:af_heart" }, 3, undefined],
  ["---\ntarget: '30'\nvoice: 7\npronounce: { a: ' ' }\n---\nHi.", { target: 30 }, 5, undefined],
])("%j keeps its beats", (text, meta, bodyLine, error) => {
  const script = parseScript(text)
  expect([script.meta, script.bodyLine, script.beats.at(-1)!.text]).toEqual([
    meta,
    bodyLine,
    expect.stringContaining("Hi."),
  ])
  if (error) expect(script.error).toMatch(error)
  else expect(script.error).toBeUndefined()
})

// A `#` needs a space or the line's end after it to be a heading, so "#1 Lisbon" is spoken.
// "Warning: it is hot." would also parse as YAML, yet stays a beat.
test.each([
  ["#1 Lisbon\n\n#2 Porto\n\n## Part two\n#\nThe end.", ["#1 Lisbon", "#2 Porto", "The end."]],
  ["---\nWelcome back.\n\nToday: three towns.\n\n---\nLisbon.", ["Welcome back.", "Today: three towns.", "Lisbon."]],
  ["---\nWarning: it is hot.\n---\n\nLisbon.", ["Warning: it is hot.", "Lisbon."]],
  ["---\n# Opening\nWelcome.\n---\nHi.", ["Welcome.", "Hi."]],
  ["---\n- a\n---\nHi.", ["- a", "Hi."]],
])("%j is read to its last word", (text, beats) => {
  expect(parseScript(text).beats.map((beat) => beat.text)).toEqual(beats)
})

test("a file is composed of what there is", () => {
  // Voice comes before target whatever the order given, and an empty `pronounce` is left out.
  expect(composeScript({ target: 60, voice: "kokoro:af_heart", pronounce: {} }, "Hello.")).toBe(
    "---\nvoice: kokoro:af_heart\ntarget: 60\n---\n\nHello.\n",
  )
  expect(composeScript({}, "\n\nHello.\n\n\n")).toBe("Hello.\n")
})

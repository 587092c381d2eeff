/*
 * Checks how file contents become segments with timed words, for SubRip, WebVTT and JSON. Caption
 * text goes through the search for time lines, the removal of marks, the sorting and trimming of
 * cues that overlap, and the sharing out of each cue's time among its words. JSON skips all of
 * that and keeps the times it has. Broken pieces are expected to drop out alone, and only JSON
 * that does not parse throws.
 */
import { expect, test } from "vitest"
import { parseTranscript } from "./parse-transcript"

/**
 * One string per segment, with times printed in full, so rounding errors of the division show up
 * in the expected texts. Warnings are not seen here.
 */
const timed = (text: string, fileName?: string) =>
  parseTranscript(text, fileName).segments.map((segment) =>
    segment.words.map(({ text, start, end }) => `${text} ${start}-${end}`).join(", "),
  )

// Expected times follow from word lengths: "{sighs}" and "x" have 7 and 1 of 8 characters, so in a
// cue from 4 to 5 the first ends at 4.875. A number right above a time line is taken for the next
// cue's, which is why "3" vanishes but "1984", with a blank line after it, stays. In the rolling
// captions the middle cue only repeats lines of the one before, is left empty and drops out.
test.each([
  [
    "SubRip, each word by its length",
    "1\r\n00:00:01,000 --> 00:00:02,000\r\nHello there\r\n\r\n2\r\n00:00:03,500 --> 00:00:04,000\r\nBye",
    ["Hello 1-1.5, there 1.5-2", "Bye 3.5-4"],
  ],
  [
    "WebVTT with tags, settings, notes and no hours",
    "\uFEFFWEBVTT\n\nNOTE by hand\n\n00:01.000 --> 00:02.000 line:0 align:start\n<b>Hi</b>{\\an8}",
    ["Hi 1-2"],
  ],
  [
    "what stands for a letter",
    "WEBVTT\n\n0:01.0 --> 0:02.0\nQ&amp;A&#39;s\n\n0:02.0 --> 0:03.0\n&quot;R&D&quot;",
    ["Q&A's 1-2", '"R&D" 2-3'],
  ],
  [
    "cues between lines that only look blank, within blank lines and without any",
    "1\n0:01,0 --> 0:02,0\nOne\n \n2\n0:02,0 --> 0:03,0\nTwo\n\ntoo\n3\n0:03,0 --> 0:04,0\n1984\n\n0:04 --> 0:05\nLast",
    ["One 1-2", "Two 2-2.5, too 2.5-3", "1984 3-4", "Last 4-5"],
  ],
  [
    "only the tags that there are",
    '0:00,0 --> 0:04,0\n<font color="#fff">We</font> <3 a>b!\n\n0:04,0 --> 0:05,0\n{\\an8}{sighs}<br>x',
    ["We 0-1, <3 1-2, a>b! 2-4", "{sighs} 4-4.875, x 4.875-5"],
  ],
  [
    "WebVTT without its notes, styles, names and settings",
    "WEBVTT\n \nSTYLE\n::cue { color: red }\n\nNOTE a --> b\ngoes on\n\nintro\n0:01.0 --> 0:04.0 align:start\n<v Anna>It's <0:01.5><c.red>on</c>\n\noutro\n0:04.0 --> 0:05.0\nBye",
    ["It's 1-3, on 3-4", "Bye 4-5"],
  ],
  [
    "cues in the order of their times, without those that last no time or hold no words",
    "0:05.0 --> 0:06.0\nlate\n\n0:03.0 --> 0:03.0\nnever\n\n0:03.0 --> 0:04.0\n<i></i>\n\n1:00:01.25 --> 1:00:02.0\nlast\n\n0:01.0 --> 0:02.0\nearly",
    ["early 1-2", "late 5-6", "last 3601.25-3602"],
  ],
  [
    "lines that stay while the next one is written",
    [
      ...["WEBVTT", "", "0:00.0 --> 0:02.0 align:start", " ", "so<0:01.0><c> here</c>", ""],
      ...["0:02.0 --> 0:02.1", "so here", " ", "", "0:02.1 --> 0:04.1", "so here", "we<0:03.0><c> go</c>"],
    ].join("\n"),
    ["so 0-0.6666666666666666, here 0.6666666666666666-2", "we 2.1-3.0999999999999996, go 3.0999999999999996-4.1"],
  ],
  [
    "times as translating programs leave them",
    "1\n00: 00: 01,000 -> 00: 00: 02,000\nOne\n\n2\n00:00:02,000 --&gt; 00:00:03,000\nTwo",
    ["One 1-2", "Two 2-3"],
  ],
  [
    "marks of other programs, and no word twice for how it is said",
    "0:00,0 --> 0:03,0\n{i}We{/i}\\Ngo\n\n0:03,0 --> 0:04,0\n<ruby>漢<rt>kan</rt></ruby>",
    ["We 0-1.5, go 1.5-3", "漢 3-4"],
  ],
  [
    "a caption up to where the next one begins, and those that begin together as one",
    [
      ...["0:01,0 --> 0:05,0", "Long", "", "0:02,0 --> 0:03,0", "Next", ""],
      ...["0:04,0 --> 0:05,0", "A", "", "0:04,0 --> 0:06,0", "B", "", "0:04,0 --> 0:06,0", "B"],
    ].join("\n"),
    ["Long 1-2", "Next 2-3", "A 4-5, B 5-6"],
  ],
  ["no captions of a kind that it doesn't know", "[Script Info]\n\nDialogue: 0,0:00:01.00,0:00:02.50,Default,,Hi", []],
  ["an empty file", "", []],
])("reads %s", (_name, text, expected) => {
  expect(timed(text)).toEqual(expected)
})

test("captions whose times can't be read are told of", () => {
  // Four parts are no time that can be read, but the line still has the shape of a time line, so
  // the cue is found and can be reported by its line.
  const { segments, warnings } = parseTranscript(
    "1\n00:00:01:12 --> 00:00:02:00\nFrames\n\n2\n0:03 --> 0:04\nSeconds",
    "a.srt",
  )
  expect(segments.map(({ text }) => text)).toEqual(["Seconds"])
  expect(warnings).toEqual([expect.stringContaining("line 2")])
})

test("reads the app's JSON, and drops a word without times alone", () => {
  // Times may be written as text and a word may stand under `word`; null is no time, so "lost"
  // goes without its neighbours.
  const words = [
    { text: " a", start: 0, end: "0.5" },
    { word: "b", start: 0.5, end: 1 },
    { text: "lost", start: null, end: 2 },
  ]
  const json = JSON.stringify({ segments: [{ words, display: { start: 1, end: 3 } }, null], language: "en" })
  // The segment has no text of its own, so it is joined from the words that remain. Its display is
  // passed on and the words keep their spoken times, since retiming happens later, when they are
  // grouped.
  expect(parseTranscript(`\uFEFF${json}`)).toEqual({
    segments: [
      {
        text: "a b",
        words: [
          { text: "a", start: 0, end: 0.5 },
          { text: "b", start: 0.5, end: 1 },
        ],
        display: { start: 1, end: 3 },
      },
    ],
  })
})

test("joins trimmed words of a script without spaces", () => {
  // A bare list of segments is read like one under `segments`. The blanks must be trimmed off
  // first, or they would end up in the joined text.
  const list = [{ words: [" 今日", " 日本"].map((text, index) => ({ text, start: index, end: index + 1 })) }]
  expect(parseTranscript(JSON.stringify(list)).segments[0]!.text).toBe("今日日本")
})

test("JSON that does not parse is an error, told by the name too", () => {
  // A lone bracket counts as JSON whatever the name; "not json" is parsed as such just because of
  // the name's ending, and would otherwise give no captions and no error.
  expect(() => parseTranscript("{", "a.txt")).toThrow(SyntaxError)
  expect(() => parseTranscript("not json", "a.json")).toThrow(SyntaxError)
})

test("a line without blanks has its words, too", () => {
  const lines = ["วันนี้อากาศดีมาก", "今天天气很好。"]
  const srt = lines.map((line, i) => `${i + 1}\n00:00:0${i},000 --> 00:00:0${i + 1},000\n${line}`).join("\n\n")
  const { segments } = parseTranscript(srt, "a.srt")
  // Splitting and joining again must give back the line as written, without blanks between the
  // words.
  expect(segments.map(({ text }) => text)).toEqual(lines)
  // The full stop stays with the word before it instead of becoming a word with a time of its own.
  expect(segments.map(({ words }) => words.map(({ text }) => text))).toEqual([
    ["วัน", "นี้", "อากาศ", "ดี", "มาก"],
    ["今天", "天气", "很好。"],
  ])
})

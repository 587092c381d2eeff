import { expect, test } from "vitest"
import { parseTranscript } from "./parse-transcript"

const timed = (text: string, fileName?: string) =>
  parseTranscript(text, fileName).segments.map((segment) =>
    segment.words.map(({ text, start, end }) => `${text} ${start}-${end}`).join(", "),
  )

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
  ["WebVTT escapes, which SubRip has none of", "WEBVTT\n\n0:01.0 --> 0:02.0\nQ&amp;A", ["Q&A 1-2"]],
  [
    "cues in the order of their times, without those that last no time or hold no words",
    "0:05.0 --> 0:06.0\nlate\n\n0:03.0 --> 0:03.0\nnever\n\n0:03.0 --> 0:04.0\n<i></i>\n\n1:00:01.25 --> 1:00:02.0\nlast\n\n0:01.0 --> 0:02.0\nearly",
    ["early 1-2", "late 5-6", "last 3601.25-3602"],
  ],
  ["an empty file", "", []],
])("reads %s", (_name, text, expected) => {
  expect(timed(text)).toEqual(expected)
})

test("reads the app's JSON, and drops a word without times alone", () => {
  const words = [
    { text: " a", start: 0, end: "0.5" },
    { word: "b", start: 0.5, end: 1 },
    { text: "lost", start: null, end: 2 },
  ]
  const json = JSON.stringify({ segments: [{ words, display: { start: 1, end: 3 } }, null], language: "en" })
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
  const list = [{ words: [" 今日", " 日本"].map((text, index) => ({ text, start: index, end: index + 1 })) }]
  expect(parseTranscript(JSON.stringify(list)).segments[0]!.text).toBe("今日日本")
})

test("JSON that does not parse is an error, told by the name too", () => {
  expect(() => parseTranscript("{", "a.txt")).toThrow(SyntaxError)
  expect(() => parseTranscript("not json", "a.json")).toThrow(SyntaxError)
})

test("a line without blanks has its words, too", () => {
  const lines = ["วันนี้อากาศดีมาก", "今天天气很好。"]
  const srt = lines.map((line, i) => `${i + 1}\n00:00:0${i},000 --> 00:00:0${i + 1},000\n${line}`).join("\n\n")
  const { segments } = parseTranscript(srt, "a.srt")
  expect(segments.map(({ text }) => text)).toEqual(lines)
  expect(segments.map(({ words }) => words.map(({ text }) => text))).toEqual([
    ["วัน", "นี้", "อากาศ", "ดี", "มาก"],
    ["今天", "天气", "很好。"],
  ])
})

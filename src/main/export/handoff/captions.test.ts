/*
 * Checks how spoken words are grouped into cues and how cues are written as SRT and WebVTT. The
 * early tests compare lines and times from made-up words, then exact file texts are compared, and
 * the last test has ffprobe and ffmpeg read real files back.
 */
import { writeFile } from "node:fs/promises"
import { expect, test } from "vitest"
import type { HandoffWord } from "../../../shared/handoff/plan"
import { ffmpegPath, ffprobePath, run } from "../../media/ffmpeg"
import { testFolder } from "../../media/test-media"
import { captionCues, toSrt, toVtt } from "./captions"

const folder = testFolder()

/** Speaks a text evenly: each word takes `each` seconds and follows the one before it at once. */
function spoken(text: string, start: number, each = 0.4): HandoffWord[] {
  // One word's end and the next one's start come from the same sum, so they are exactly equal and
  // no pause slips in.
  return text.split(" ").map((text, i) => ({ text, start: start + i * each, end: start + (i + 1) * each }))
}

const linesOf = (words: HandoffWord[]) => captionCues(words).map(({ lines }) => lines.join(" / "))

/**
 * These 51 characters already exceed a line of 42, so a cue that begins with them has two lines.
 */
const MAIN_FOCUS = "The main focus of Pardus project is with respect to"

// Some rows sit right at a limit. "two" ends at 0.8 and "three" starts at 1.8, and a silence of
// exactly 1 s already counts as a pause. At 2 s a word, "four" would end at 8, past the 7 s that a
// cue may last.
test.each([
  [
    "a sentence ends a cue",
    [...spoken(`${MAIN_FOCUS} localization.`, 0), ...spoken("For example, if we are using XFCE", 6)],
    ["The main focus of Pardus project / is with respect to localization.", "For example, if we are using XFCE"],
  ],
  [
    "a comma ends a cue that fills a line",
    spoken(`${MAIN_FOCUS} localization, doing the localizations at the source.`, 0, 0.3),
    ["The main focus of Pardus project / is with respect to localization,", "doing the localizations at the source."],
  ],
  ["a pause ends a cue", [...spoken("one two", 0), ...spoken("three", 1.8)], ["one two", "three"]],
  ["seven seconds end a cue", spoken("one two three four", 0, 2), ["one two three", "four"]],
  ["scripts without spaces get none", spoken("今日は とても いい 天気 OK", 0), ["今日はとてもいい天気 OK"]],
  ["a closing quote still ends a sentence", spoken("“Go!” He went", 0), ["“Go!”", "He went"]],
  ["a line break in a word is a blank", [{ text: " a\n\n2\u0000 ", start: 0, end: 1 }], ["a 2"]],
  [
    "nothing said, nothing shown",
    [
      { text: " ", start: 0, end: 1 },
      { text: "a", start: 1, end: 1 },
    ],
    [],
  ],
])("%s", (_name, words, lines) => {
  expect(linesOf(words)).toEqual(lines)
})

test("long speech without a full stop breaks into cues that can be read", () => {
  // This is 719 characters in 45 seconds without punctuation, so only the limits can break it.
  // About 21 words fill the 84 characters of a cue, after some 5 seconds.
  const cues = captionCues(spoken("and then we went on and on about it ".repeat(20).trim(), 0, 0.25))
  expect(cues.length).toBeGreaterThan(5)
  for (const [i, { start, end, lines }] of cues.entries()) {
    // The cut falls at the blank nearest to the middle, so one half may run a little over 42.
    expect(Math.max(...lines.map((line) => line.length))).toBeLessThan(48)
    expect(lines.length).toBeLessThanOrEqual(2)
    expect(end - start).toBeLessThanOrEqual(7)
    expect(end).toBeLessThanOrEqual(cues[i + 1]?.start ?? Infinity)
  }
})

test("short cues are held, but never over the next one", () => {
  // The words come out of order on purpose. "Yes." would be held for 0.7 s until 1.7 but stops at
  // 1.5, where "No." begins; "No." has room and lasts until 2.2.
  const words = [
    { text: "No.", start: 1.5, end: 1.7 },
    { text: "Yes.", start: 1, end: 1.2 },
  ]
  expect(captionCues(words)).toEqual([
    { start: 1, end: 1.5, lines: ["Yes."] },
    { start: 1.5, end: 2.2, lines: ["No."] },
  ])
})

test("times and text as each format writes them", () => {
  // The second cue covers hours, minutes and seconds at once, as 3661.5 s is 01:01:01.5. Its
  // markup stays as it is in SRT and is escaped in WebVTT.
  const cues = [
    { start: 0.021, end: 2.5, lines: ["The main focus"] },
    { start: 3661.5, end: 3662, lines: ["a <b> & c", "second line"] },
  ]
  expect(toSrt(cues)).toBe(
    "1\n00:00:00,021 --> 00:00:02,500\nThe main focus\n\n2\n01:01:01,500 --> 01:01:02,000\na <b> & c\nsecond line\n",
  )
  expect(toVtt(cues)).toBe(
    "WEBVTT\n\n00:00:00.021 --> 00:00:02.500\nThe main focus\n\n01:01:01.500 --> 01:01:02.000\na &lt;b&gt; &amp; c\nsecond line\n",
  )
})

test.each([
  ["srt", toSrt],
  ["vtt", toVtt],
])("ffmpeg reads .%s files, whatever was said", async (extension, write) => {
  // Each text could be taken for part of the file's structure or spoil it: a blank line, a line of
  // times, a bare cue number and half a surrogate pair.
  const words = [
    { text: "Bell\u0007 & <whistle>\r\n\r\n7", start: 0.5, end: 2 },
    { text: "00:00:09,000 --> 00:00:10,000", start: 4, end: 5 },
    { text: "42", start: 7, end: 8 },
    { text: "🎬 \ud83d fin", start: 10, end: 12.25 },
  ]
  const path = `${folder.path}/captions.${extension}`
  await writeFile(path, write(captionCues(words)))
  const entries = ["-show_entries", "packet=pts_time,duration_time", "-of", "csv=p=0"]
  const packets = await run(ffprobePath(), ["-v", "warning", ...entries, path])
  // ffprobe reports anything odd at this level, so silence means that the file was read without
  // complaint.
  expect(packets.stderr).toBe("")
  const times = packets.stdout
    .toString()
    .trim()
    .split("\n")
    .map((line) => line.split(",").map(Number))
  expect(times).toEqual([
    [0.5, 1.5],
    [4, 1],
    [7, 1],
    [10, 2.25],
  ])
  // Converting shows that the text survives too; ffmpeg calls the format webvtt, hence the
  // replacement.
  const text = await run(ffmpegPath(), [
    "-v",
    "error",
    "-f",
    extension.replace("vtt", "webvtt"),
    "-i",
    path,
    "-f",
    "webvtt",
    "-",
  ])
  // The lone surrogate becomes U+FFFD when the file is written as UTF-8.
  for (const part of ["Bell", "7", "42", "🎬 � fin"]) expect(text.stdout.toString()).toContain(part)
})

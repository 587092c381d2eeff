/*
 * Checks captions from grouping to the finished frame, mostly on one shared transcript. Padding,
 * retiming and grouping come first; then `frame` takes the whole path, in which a preset groups
 * the words, the group around the time is found, and its text, ranges, style and box are put
 * together. The last tables try the box, the edge punctuation and the joining of words by
 * themselves. Groups are cached by transcript object and preset, so the shared transcript must not
 * be changed in place.
 */
import { expect, test } from "vitest"
import { joinWords } from "../../shared/text/words"
import { captionFrame, captionWord } from "./frame"
import { groupWords, paddedSegments, splitLines } from "./groups"
import { captionBox } from "./presets"
import { type Transcript, transcriptEnd, type Word } from "./transcript"

const said = (...words: [text: string, start: number, end: number][]): Word[] =>
  words.map(([text, start, end]) => ({ text, start, end }))

/**
 * Words start 0.4 s apart and last 0.3 s, so the pauses within the first segment are bridged; the
 * 2.3 s before "Fine" are not.
 */
const transcript: Transcript = {
  segments: [
    {
      text: "Hello there, how are you doing today",
      words: "Hello there, how are you doing today"
        .split(" ")
        .map((text, index) => ({ text, start: index * 0.4, end: index * 0.4 + 0.3 })),
    },
    { text: "Fine thanks", words: said(["Fine", 5, 5.4], ["thanks", 5.5, 6]) },
  ],
}

const frame = (time: number, props: Record<string, unknown> = {}, of = transcript) =>
  captionFrame(of, time, props, 1920, 1080)

test("words hold through short pauses and a moment into long ones", () => {
  const words = paddedSegments(transcript).flatMap((segment) => segment.words)
  expect(words[0]!.end).toBeCloseTo(0.4)
  // "today" ends at 2.7 and nothing follows until 5, so it is held for 0.15 s.
  expect(words[6]!.end).toBeCloseTo(2.85)
  expect(transcriptEnd(transcript)).toBe(6)
})

test("a retimed line spreads its words over the time it is displayed", () => {
  const words = said(["a", 10, 11], ["b", 12, 14])
  const retimed = { segments: [{ text: "a b", words, display: { start: 1, end: 3 } }] }
  // Speech of 4 s goes into 2 s of display, at half the length: "a" would end at 1.5 and is held
  // to 1.65, while "b" ends with the display and gets no hold.
  expect(paddedSegments(retimed)[0]!.words).toEqual(said(["a", 1, 1.65], ["b", 2, 3]))
  expect(transcriptEnd(retimed)).toBe(14)
  // A word that lasts no time gives no rate to scale by, so it takes the whole display.
  const still = { segments: [{ text: "a", words: said(["a", 5, 5]), display: { start: 1, end: 3 } }] }
  expect(paddedSegments(still)[0]!.words).toEqual(said(["a", 1, 3]))
})

test("groups end at the limit, at punctuation and with the segment", () => {
  const texts = (characters: number) => groupWords(transcript, { characters }).map(joinWords)
  // Blanks don't count: "doing today" is exactly 10 and fits, "Hello" with "there," is 11 and
  // doesn't.
  expect(texts(10)).toEqual(["Hello", "there,", "how are you", "doing today", "Fine thanks"])
  expect(texts(18)).toEqual(["Hello there,", "how are you doing", "today", "Fine thanks"])
  // The blanks at 7 and 11 are equally far from the middle at 9, and the left one is tried first.
  expect(splitLines(groupWords(transcript, { characters: 18 })[1]!).map(joinWords)).toEqual(["how are", "you doing"])
})

// Ranges count in the joined text, so the second word's range starts at the blank before it (3 to
// 7 for "are"), and a second line starts one past the line feed (7 + 1 = 8).
test.each([
  ["classic", 0.1, {}, { text: "Hello", x: 660, y: 490, width: 600, height: 100, color: "#FFFFFF", ranges: [] }],
  ["cascade", 0.5, {}, { text: "Hello there", x: 100, y: 780 }],
  ["cascade", 0.5, { punctuation: "show" }, { text: "Hello there," }],
  ["cascade", 0.9, {}, { text: "how" }],
  ["spotlight", 0.1, {}, { text: "Hello", ranges: [{ start: 0, end: 5, props: { color: "#24D5FF" } }] }],
  ["spotlight", 0.5, { punctuation: "show" }, { text: "there,", ranges: [{ start: 0, end: 6 }] }],
  ["spotlight", 0.85, { colors: ["#ff0000"] }, { ranges: [{ start: 0, end: 3, props: { color: "#ff0000" } }] }],
  ["spotlight", 1.25, {}, { text: "how are you", ranges: [{ start: 3, end: 7 }] }],
  ["paper", 0.9, {}, { text: "how are\nyou doing", ranges: [{ start: 0, end: 7, props: { fontWeight: "500" } }] }],
  ["paper", 1.7, {}, { text: "how are\nyou doing", ranges: [{ start: 8, end: 17 }] }],
  [
    "punch",
    0.1,
    { fontSize: 50 },
    { style: { fontSize: 50, textCase: "upper" }, ranges: [{ props: { fontSize: 55 } }] },
  ],
  ["stark", 0.1, {}, { color: undefined, differencePaint: true, style: { fontFamily: "Figtree", fontWeight: "800" } }],
  ["stark", 0.1, { color: "red", fontWeight: "bold" }, { color: "red", style: { fontWeight: "700" } }],
  ["whisper", 0.1, { verticalAlign: "top", y: 40 }, { y: 40 }],
])("%s at %d s with %o", (preset, time, props, expected) => {
  // Fields that a row leaves out are not compared, but a list of ranges must have the same length.
  expect(frame(time, { preset, ...props })).toMatchObject(expected)
})

test("nothing is shown between the groups", () => {
  expect(frame(4)).toBeNull()
  expect(frame(1, {}, { segments: [] })).toBeNull()
})

test("punch colours each line state in turn, and the same way after a jump", () => {
  const colors = ["a", "b", "c"]
  const shown = [0.1, 0.5, 0.9, 1.7, 2.5].map(
    (time) => frame(time, { preset: "punch", colors })?.ranges[0]?.props.color,
  )
  // The state is counted from the groups before, not from frames drawn: the five moments are
  // states 1 to 5, which the fixed order maps to colours 1, 0, 2, 1 and 1.
  expect(shown).toEqual(["b", "a", "c", "b", "b"])
})

test("a word of punctuation alone shows nothing, yet ends its group", () => {
  // Whisper has room for 2 s, so without the break at the comma it would show "and" as well.
  const words = said(["Yes", 0, 0.3], [",", 0.3, 0.35], ["and", 0.4, 0.6])
  for (const preset of ["classic", "whisper"]) {
    expect(frame(0.1, { preset }, { segments: [{ text: "", words }] })?.text).toBe("Yes")
  }
})

// Sizes that aren't positive fall back to the preset's, and a name that objects merely inherit is
// no preset. A width of its own also gives up cascade's left edge of 100: (1920 - 400) / 2 = 760.
test.each([
  [{}, [660, 490, 600, 100]],
  [{ verticalAlign: "bottom" }, [660, 880, 600, 100]],
  [{ x: 10, y: "20" }, [10, 20, 600, 100]],
  [{ width: 1000, height: 300 }, [460, 390, 1000, 300]],
  [{ width: 0, height: -5, x: true, preset: "constructor" }, [660, 490, 600, 100]],
  [{ preset: "cascade", width: 400 }, [760, 780, 400, 200]],
])("box of %o", (props, [x, y, width, height]) => {
  expect(captionBox(props, 1920, 1080)).toEqual({ x, y, width, height })
})

test.each([
  ["justice.", "justice"],
  ["“quoted”", "quoted"],
  ["well...", "well"],
  ["GNU/Linux.", "GNU/Linux"],
  ["日本。", "日本"],
  ["don't", "don't"],
  ["100,000", "100,000"],
  ["really?", "really?"],
])("%s shows as %s", (written, shown) => {
  expect(captionWord(written)).toBe(shown)
  expect(captionWord(written, "show")).toBe(written)
})

// "𠮷" takes two UTF-16 units, so looking at a single unit would not tell its script.
test.each([
  [["今日は", "日本", "の。", "パン"], "今日は日本の。パン"],
  [["Tokyo", "です"], "Tokyo です"],
  [["𠮷", "野"], "𠮷野"],
])("%j reads %s", (texts, joined) => {
  expect(joinWords(texts.map((text) => ({ text })))).toBe(joined)
})

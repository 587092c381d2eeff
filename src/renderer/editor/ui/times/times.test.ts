import { expect, test } from "vitest"
import { formatTime, type TimeFormat } from "./time-format"
import { parseTimecode } from "./typed-time"

const NTSC = 30_000 / 1001

test.each<[number, TimeFormat, number, string]>([
  [1.5, "frames", 30, "45f"],
  [62.5, "timecode", 30, "00:01:02:15"],
  [30 / NTSC, "timecode", NTSC, "00:00:01:00"],
  [75.5, "standard", 30, "01:15:50"],
  [6000, "standard", 30, "100:00:00"],
])("%d s as %s at %d frames a second reads %s", (time, format, fps, text) => {
  expect(formatTime(time, format, fps)).toBe(text)
})

test.each<[string, TimeFormat, number]>([
  ["00:00:10:00", "timecode", 300],
  ["1.2.3.4", "timecode", 111_694],
  ["1000", "timecode", 300],
  ["12345", "timecode", 2535],
  ["3:", "timecode", 90],
  ["90", "timecode", 90],
  ["+15", "timecode", 115],
  ["-1.00", "timecode", 70],
  ["45f", "timecode", 45],
  ["120", "frames", 120],
  ["01:02:50", "standard", 1875],
  ["10250", "standard", 1875],
])("typed at frame 100, %s as %s is frame %d", (text, format, frame) => {
  expect(parseTimecode(text, format, 30, 100)).toBe(frame)
})

test.each<[string, TimeFormat]>([
  ["", "timecode"],
  ["abc", "timecode"],
  ["+", "timecode"],
  ["12:ab", "timecode"],
  ["1:2:3:4:5", "timecode"],
  ["1:2:3:4", "standard"],
])("%j is no time as %s", (text, format) => {
  expect(() => parseTimecode(text, format, 30, 100)).toThrow(`"${text}" is not a time.`)
})

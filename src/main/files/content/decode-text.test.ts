/*
 * Feeds `decodeText` the bytes of one text per row. Only valid UTF-8 without a zero byte takes the
 * short way; the other rows depend on the weighted guesses. English in UTF-16 is such a case: "H"
 * is 48 00, which is valid UTF-8 too.
 */
import { expect, test } from "vitest"
import { decodeText } from "./decode-text"

// Node.js writes few encodings, so the others stand here as bytes.
test.each([
  ["UTF-8", Buffer.from("Für große 今日"), "Für große 今日"],
  ["UTF-16 of Windows", Buffer.from("\uFEFFFür große", "utf16le"), "Für große"],
  ["UTF-16 the other way round", Buffer.from("\uFEFFFür große", "utf16le").swap16(), "Für große"],
  ["UTF-16 that doesn't say so", Buffer.from("00:01 --> 00:02\nFür große", "utf16le"), "00:01 --> 00:02\nFür große"],
  ["UTF-16 in English", Buffer.from("00:01 --> 00:02\nHello there", "utf16le"), "00:01 --> 00:02\nHello there"],
  ["Western Europe", Buffer.from("00:01 --> 00:02\n\x93F\xfcr gro\xdfe\x94", "latin1"), "00:01 --> 00:02\n“Für große”"],
  [
    "a few words of German",
    Buffer.from("00:01 --> 00:02\r\nF\xfcr gr\xfc\xdfe\r\n", "latin1"),
    "00:01 --> 00:02\r\nFür grüße\r\n",
  ],
  ["French", Buffer.from("\xc7a va tr\xe8s bien, merci \xe0 tous.", "latin1"), "Ça va très bien, merci à tous."],
  [
    "Russia",
    Buffer.from("cff0e8e2e5f22c20eae0ea20e4e5ebe03f20d1e5e3eee4edff20ecfb20e5e4e5ec20e220e3eef0eee42e", "hex"),
    "Привет, как дела? Сегодня мы едем в город.",
  ],
  ["Japan", Buffer.from("8da193fa82cd82a282a293568b4382c582b782cb8142", "hex"), "今日はいい天気ですね。"],
])("a text from %s", (_where, bytes, text) => {
  // The comparison is exact: a byte order mark must be gone, while line ends such as `\r\n` stay
  // as they were.
  expect(decodeText(bytes)).toBe(text)
})

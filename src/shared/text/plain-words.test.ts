/*
 * Checks the wording that people get for a failure. Strings go through `sentenceOf` as they are,
 * while the second test takes real errors from `fetch`, whose bare message leaves the reason to
 * its cause.
 */
import { expect, test } from "vitest"
import { reasonOf, sentenceOf } from "./plain-words"

// Where one pattern covers the whole text, a full stop and any advice are added; where it covers a
// part, as behind "Could not install yt-dlp:", that part alone is replaced.
test.each([
  ["ENOENT: no such file or directory, open '/film/a.mp4'", "/film/a.mp4 is not there."],
  ["EACCES: permission denied, rename '/a' -> '/b/c'", "Pelmor is not allowed to use /b/c."],
  [
    "Could not move the export: EBUSY: resource busy or locked, unlink '/a b.mp4'",
    "Could not move the export: /a b.mp4 is in use by another program",
  ],
  [
    "ENOSPC: System limit for number of file watchers reached, watch '/film'",
    "The system can't watch any more folders.",
  ],
  ["spawn ffmpeg ENOENT", "ffmpeg is not installed."],
  ["Could not install yt-dlp: fetch failed", "Could not install yt-dlp: there is no connection"],
  ["Please check your config!", "The model can't be loaded. Remove it in Settings, and download it again."],
  [`Unexpected token '<', "<html>" is not valid JSON`, "What came can't be read."],
  ["The film has no sound. Add some.", "The film has no sound. Add some."],
])("%s", (said, plain) => expect(sentenceOf(said)).toBe(plain))

test("a request says why it failed", async () => {
  const error = await fetch("http://127.0.0.1:65001/").catch((error) => error)
  expect(sentenceOf(error)).toBe("Nothing answers at 127.0.0.1:65001.")
  expect(reasonOf(error)).toBe("nothing answers at 127.0.0.1:65001")
  // The timeout and the refused connection race each other, so either sentence may come out.
  const late = await fetch("http://127.0.0.1:65001/", { signal: AbortSignal.timeout(0) }).catch((error) => error)
  expect(sentenceOf(late)).toMatch(/^(It took too long|Nothing answers)/)
})

/*
 * Checks the folder lines of the macOS profile: since the last matching rule wins, the denial must
 * precede what opens folders again.
 */
import { expect, test } from "vitest"
import { seatbeltProfile } from "./seatbelt"

test("macOS closes the home folder and other disks first, and then opens what the chat may reach", () => {
  const roots = { write: ["/home/me/film", '/w/a"b'], read: ["/home/me/film/.pelmor", "/home/me/.nvm"] }
  // Skips four fixed lines; the quote in `a"b` must come out escaped.
  expect(seatbeltProfile(roots, "/home/me", "darwin").split("\n").slice(4, 7)).toEqual([
    '(deny file-read-data file-read-xattr (subpath "/home/me") (subpath "/Volumes"))',
    '(allow file-read-data file-read-xattr (subpath "/home/me/film/.pelmor") (subpath "/home/me/.nvm") (subpath "/home/me/film") (subpath "/w/a\\"b"))',
    '(allow file-write* (subpath "/home/me/film") (subpath "/w/a\\"b"))',
  ])
})

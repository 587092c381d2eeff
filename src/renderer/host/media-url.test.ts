/*
 * Checks that a path is encoded whole, so that its own ? can't start the version, and that web and
 * data addresses pass unchanged.
 */
import { expect, test, vi } from "vitest"
import { mediaUrl } from "./media-url"

// Hands the address back untouched, so the cases show what `mediaUrl` builds.
vi.mock("./bridge", () => ({ productAddress: (address: string) => address }))

test.each([
  ["/p/a b.mp4", "10-5", "pelmor-media://file/%2Fp%2Fa%20b.mp4?v=10-5"],
  ["C:\\a#1?.mp4", undefined, "pelmor-media://file/C%3A%5Ca%231%3F.mp4"],
  ["/50%.png", "", "pelmor-media://file/%2F50%25.png"],
  ["HTTPS://example.com/a b.png", "10-5", "HTTPS://example.com/a b.png"],
  ["data:image/png;base64,AA", "10-5", "data:image/png;base64,AA"],
])("%s with stamp %s loads from %s", (path, stamp, address) => {
  expect(mediaUrl(path, stamp)).toBe(address)
})

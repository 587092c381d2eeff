import { expect, test } from "vitest"
import { freePath, freeTake } from "./free-name"

test.each([
  ["/x/cut.mp4", [], "/x/cut.mp4", "/x/cut.mp4"],
  ["/x/cut.mp4", ["/x/cut.mp4", "/x/cut 2.mp4"], "/x/cut 3.mp4", "/x/cut 3.mp4"],
  ["/x/take 7.mov", ["/x/take 7.mov"], "/x/take 8.mov", "/x/take 7 2.mov"],
])("a free name for %s", (path, taken, next, forFootage) => {
  expect(freePath(path, (other) => taken.includes(other))).toBe(next)
  expect(freeTake(path.slice(3), (other) => taken.includes(`/x/${other}`))).toBe(forFootage.slice(3))
})

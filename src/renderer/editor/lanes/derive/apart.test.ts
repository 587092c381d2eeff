/*
 * Checks which videos `pairApart` gives to which sounds. Each row lists clips as name, start in
 * the scene and first second of the file, and expects the pairs in the order in which they were
 * found.
 */
import { expect, test } from "vitest"
import { pairApart } from "./apart"

/**
 * Every clip plays three seconds. One that starts at 9 from second 1 has its zero at 8.
 */
const played = (name: string, start: number, from: number) => ({ name, from, to: from + 3, zero: start - from })

test.each([
  [
    "of a muted lane only the one beside it lost its sound",
    [
      ["a", 0, 0],
      ["b", 9, 1],
      ["c", 20, 0],
    ],
    [["s", 9.2, 1]],
    "b-s",
  ],
  [
    "what is in sync stays together",
    [
      ["a", 0, 0],
      ["b", 0.5, 0],
    ],
    [
      ["s", 0.5, 0],
      ["t", 0.1, 0],
    ],
    "b-s a-t",
  ],
  [
    "a picture that was cut keeps its sound, also one that has slipped",
    [
      ["a", 0, 0],
      ["b", 3, 3],
      ["c", 9, 0],
    ],
    [["s", 1.2, 1]],
    "a-s b-s",
  ],
  ["another part of the file is another sound", [["a", 0, 0]], [["s", 0, 6]], ""],
] satisfies [string, [string, number, number][], [string, number, number][], string][])(
  "%s",
  (_name, videos, sounds, pairs) => {
    const found = pairApart(
      videos.map((video) => played(...video)),
      sounds.map((sound) => played(...sound)),
    )
    expect(Array.from(found, ([video, sound]) => `${video.name}-${sound.name}`).join(" ")).toBe(pairs)
  },
)

/*
 * Checks which clip of a new build is matched to which clip of the build before. Each build is a
 * list of short rows, mounted as a tree of its own; `forebearsOf` pairs the two by uid, and the
 * pairs are turned back into ids to compare.
 */
import { expect, test } from "vitest"
import type { SceneNode } from "../../../../runtime/scene/node"
import { mount, node } from "../../../../runtime/scene/test-tree"
import { forebearsOf } from "./forebears"

type Written = [id: string, src: string, tag?: string]

/** Which clips of the last build those of a new one follow, by their ids. */
function follow(last: Written[], next: Written[]): string[] {
  const [before, after] = [last, next].map((clips) => {
    const elements = clips.map(([id, src, tag = "video"]) => node(tag, { __source: `index.tsx:${id}`, src }))
    return mount(node("stage", {}, ...elements)).root
  }) as [SceneNode, SceneNode]
  // One map serves both trees, so no uid may occur in both.
  const idOf = new Map([before, after].flatMap((root) => [...root.walk()].map(({ uid, id }) => [uid, id] as const)))
  return Array.from(forebearsOf(after, before), ([clip, forebear]) => `${idOf.get(clip)} ${idOf.get(forebear)}`)
}

// Pairs that share address and file come first, then those that share only tag and file. In the
// last row `kept` therefore leads, `x` and `y` take `a` and `c` in order, and `z` finds only the
// audio `b` left, which doesn't match.
test.each<[string, Written[], Written[], string[]]>([
  [
    "in its place, wherever that moved",
    [
      ["a", "1"],
      ["b", "1"],
    ],
    [
      ["b", "1"],
      ["a", "1"],
    ],
    ["b b", "a a"],
  ],
  [
    "one after the other in a loop",
    [
      ["a", "1"],
      ["a", "1"],
    ],
    [
      ["a", "1"],
      ["a", "1"],
    ],
    ["a a", "a a"],
  ],
  ["none where another file plays", [["a", "1"]], [["a", "2"]], []],
  [
    "by its order in a file that was written anew, and never a sound a picture",
    [
      ["a", "1"],
      ["b", "1", "audio"],
      ["c", "1"],
      ["kept", "1"],
    ],
    [
      ["kept", "1"],
      ["x", "1"],
      ["y", "1"],
      ["z", "1"],
    ],
    ["kept kept", "x a", "y c"],
  ],
])("a clip of a new build follows the one that played its file %s", (_name, last, next, expected) => {
  expect(follow(last, next)).toEqual(expected)
})

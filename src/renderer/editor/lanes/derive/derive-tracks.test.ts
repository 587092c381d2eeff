/*
 * Checks how clips are spread over lanes, by deriving tracks from small scenes and comparing them
 * as text. In that text a bar parts two lanes, a space parts clips on one lane, and lanes count
 * from 1, beginning at the left. Scenes list their clips in paint order, the later over the
 * earlier. Many tests derive twice and hand the first result's lanes on as `prev`, since staying
 * put between edits matters as much as the first layout.
 */
import { expect, test } from "vitest"
import type { SceneNode } from "../../../../runtime/scene/node"
import { clip, derive, written } from "../test-scene"
import { type Hints, renameKey, type Side, type Tracks } from "../tracks"
import { keepClips } from "./keep-clips"

const rect = (id: string, from: number, to: number) => clip("rect", id, from, to)
/**
 * The order of the keys is the paint order, so { b, a } and { a, b } are different scenes.
 */
const rects = (times: Record<string, [number, number]>) =>
  Object.entries(times).map(([id, [from, to]]) => rect(id, from, to))

/**
 * Builds hints for one side only. The keys carry the file name, as those in the derived lanes do.
 */
const hint = (kind: keyof Hints, side: Side, lanes: Record<string, number>): Hints => ({
  [kind]: { [side]: Object.fromEntries(Object.entries(lanes).map(([id, lane]) => [`index.tsx:${id}`, lane])) },
})

/** Both sides and the captions, from the top of the timeline to its foot. */
const all = ({ captions, video, audio }: Tracks) => [captions, video, audio].map(written)

// A later picture may share the lane of one it overlaps if it both starts and ends after it: [4,
// 9] takes over from [0, 5], but [2, 5] ends with it and goes one lane up. In the row of three,
// [4, 10] would be the third clip between 4 and 6, so it needs another lane.
test.each([
  ["an empty scene has three lanes", {}, " |  | "],
  ["clips that touch share a lane", { a: [0, 5], b: [5, 9], c: [2, 6] }, "a b | c | "],
  ["of two clips at one time the later paints over", { a: [0, 5], b: [0, 5] }, "a | b | "],
  ["four at one time take four lanes", { a: [0, 5], b: [0, 5], c: [0, 5], d: [0, 5] }, "a | b | c | d"],
  ["a clip that takes over shares the lane", { a: [0, 5], b: [4, 9] }, "a b |  | "],
  ["one that begins before what it covers does not", { b: [4, 9], a: [0, 5] }, "b | a | "],
  ["nor does one that ends with it", { a: [0, 5], b: [2, 5] }, "a | b | "],
  ["a lane never shows three", { a: [0, 6], b: [2, 8], c: [4, 10] }, "a b | c | "],
  ["a clip lies over the highest that it meets", { a: [0, 4], b: [0, 4], c: [6, 9], d: [3, 7] }, "a c | b d | "],
] satisfies [string, Record<string, [number, number]>, string][])("pictures: %s", (_name, times, lanes) => {
  expect(written(derive(rects(times)).video)).toBe(lanes)
})

test("a long chain stays on one lane under its title, and its sounds take turns on two", () => {
  // Each clip lasts 2.5 seconds and the next begins after 2, so neighbours overlap by half a
  // second.
  const chain = Array.from({ length: 200 }, (_, i) => clip("video", `v${i}`, i * 2, i * 2 + 2.5))
  const { video, audio } = derive([...chain, rect("title", 0, 400)])
  expect(video.map(({ clips }) => clips.length)).toEqual([200, 1, 0])
  // Sounds may not overlap on a lane as pictures do, so even and odd clips alternate.
  expect(audio.map(({ clips }) => clips.length)).toEqual([100, 100, 0])
})

// The three strings are captions, pictures and sounds. An overlap of 0.01 seconds doesn't part
// sounds, as the footage row shows. A caption that a later picture overlaps moves down among the
// pictures: `r` starts at 5 and covers `c`, while `d` ends at 5 and stays above.
test.each([
  ["a video shows with its sound", [clip("video", "v", 0, 5)], ["", "v |  | ", "v |  | "]],
  ["also while it is muted", [clip("video", "v", 0, 5, { muted: true })], ["", "v |  | ", "v |  | "]],
  ["but not without one", [clip("video", "v", 0, 5, { src: "silent.mp4" })], ["", "v |  | ", " |  | "]],
  [
    "sounds take the first lane that is free",
    [clip("audio", "a", 0, 5), clip("audio", "b", 2, 6), clip("audio", "c", 5, 8)],
    ["", " |  | ", "a c | b | "],
  ],
  [
    "footage that ends between two frames lies beside the next clip",
    [clip("video", "a", 0, 2.01), clip("video", "b", 2, 4.01), clip("video", "c", 4, 6)],
    ["", "a b c |  | ", "a b c |  | "],
  ],
  [
    "captions lie above the pictures",
    [clip("rect", "r", 0, 6), clip("captions", "c", 0, 6), clip("captions", "d", 2, 4)],
    ["c | d", "r |  | ", " |  | "],
  ],
  [
    "but not those that a picture covers",
    [clip("captions", "c", 0, 6), clip("rect", "r", 5, 8), clip("captions", "d", 0, 5)],
    ["d", "c r |  | ", " |  | "],
  ],
  [
    "a sequence lies on one lane of each side",
    [
      clip("sequence", "s", 0, 6, {}, [clip("video", "v", 0, 3), clip("audio", "a", 3, 6)]),
      clip("rect", "r", 1, 2),
      clip("group", "g", 7, 9, {}, [clip("video", "inside", 7, 9)]),
    ],
    ["", "v g | r | ", "v a |  | "],
  ],
  [
    "captions in a sequence lie above it, whatever covers them",
    [
      clip("sequence", "s", 0, 6, {}, [clip("video", "v", 0, 3), clip("captions", "c", 0, 3), clip("rect", "r", 3, 6)]),
      clip("image", "logo", 0, 6),
    ],
    ["c", "v r | logo | ", "v |  | "],
  ],
] satisfies [string, SceneNode[], string[]][])("sides: %s", (_name, clips, lanes) => {
  expect(all(derive(clips))).toEqual(lanes)
})

// The last column tells whether the first video still has its sound. Times written as "2s" and as
// 2 have to count as the same part, and a sound from another file or another part takes nothing
// away.
test.each([
  ["the same part", { sourceIn: 2 }, { sourceIn: 2 }, false],
  ["the same part, written as text", { sourceIn: "2s" }, { sourceIn: 2 }, false],
  ["another part", { sourceIn: 2 }, { sourceIn: 7 }, true],
  ["another part at that speed", { sourceIn: 0 }, { sourceIn: 5, playbackRate: 2 }, true],
  ["another file", {}, { src: "b.mp4" }, true],
])("a muted video whose sound is an element of its own: %s", (_name, picture, sound, linked) => {
  // The sound starts at 10, as far from the video at 0 as from the one at 20. The first one is
  // expected to give up its sound, and the second keeps it in every row.
  const video = clip("video", "v", 0, 5, { muted: true, ...picture })
  const second = clip("video", "w", 20, 25, { muted: true, ...picture })
  const tracks = derive([video, second, clip("audio", "a", 10, 15, { src: "a.mp4", ...sound })])
  expect(tracks.video[0]!.clips.map((each) => each.linked)).toEqual([linked, true])
  expect(written(tracks.audio)).toBe(linked ? "v a w |  | " : "a w |  | ")
})

// Lanes 0, 1.5 and 100 are no usable places and give the same layout as no hint. In the second row
// `b` asks for lane 1 but paints over `a` on lane 3, so it ends up on lane 4.
test.each([
  ["a lane by hand", { a: [0, 5], b: [6, 9] }, { a: 3 }, "b |  | a"],
  ["a lane by hand below what the clip covers", { a: [0, 5], b: [0, 5] }, { a: 3, b: 1 }, " |  | a | b"],
  ["no lane", { a: [0, 5] }, { a: 0 }, "a |  | "],
  ["half a lane", { a: [0, 5] }, { a: 1.5 }, "a |  | "],
  ["a lane out of sight", { a: [0, 5] }, { a: 100 }, "a |  | "],
] satisfies [string, Record<string, [number, number]>, Record<string, number>, string][])(
  "placed on %s",
  (_name, times, lanes, expected) => {
    expect(written(derive(rects(times), hint("placed", "video", lanes)).video)).toBe(expected)
  },
)

test("pictures stay on their lanes while others move, and never climb", () => {
  const before = derive(rects({ a: [0, 5], title: [1, 3] }))
  // Nothing lies under the title once `a` has moved to 6, yet it keeps lane 2.
  expect(written(derive(rects({ a: [6, 9], title: [1, 3] }), { prev: before.lanes }).video)).toBe("a | title | ")

  let tracks = derive(rects({ a: [0, 5], b: [0, 5], busy: [6, 9] }))
  // The two clips trade their paint order again and again, each time with the lanes of the round
  // before. They have to trade lanes 1 and 2 as well; a clip that only ever moved up would climb a
  // lane with each swap.
  for (let swaps = 0; swaps < 6; swaps++) {
    const [low, high] = swaps % 2 === 0 ? ["b", "a"] : ["a", "b"]
    tracks = derive(rects({ [low!]: [0, 5], [high!]: [0, 5], busy: [6, 9] }), { prev: tracks.lanes })
    expect(written(tracks.video)).toBe(`${low} busy | ${high} | `)
  }
})

test("sounds keep their lanes from newcomers, whatever their order", () => {
  const [a, b] = [clip("audio", "a", 0, 5), clip("audio", "b", 2, 6)]
  const prev = derive([a, b]).lanes
  // The newcomer overlaps both and comes first in the scene, but the lanes held before count for
  // more, so it gets the third.
  expect(written(derive([clip("audio", "new", 1, 3), b, a], { prev }).audio)).toBe("a | b | new")
  const placed = hint("placed", "audio", { new: 1 })
  // A lane chosen by hand outranks a held one: `a` gives up lane 1 and, with `b` still on 2, goes
  // to 3.
  expect(written(derive([b, a, clip("audio", "new", 1, 3)], { prev, ...placed }).audio)).toBe("new | b | a")
})

test("a sound that moves over another finds a lane of its own, and drives no third one from its lane", () => {
  const others = [clip("audio", "music", 0, 9), clip("audio", "wind", 0, 9)]
  const { lanes: prev } = derive([clip("audio", "a", 0, 2), clip("audio", "b", 2, 4), ...others])
  const moved = [clip("audio", "b", 2, 4), clip("audio", "a", 1, 3), ...others]
  // From 2 to 3 the moved `a` overlaps `b` on their old lane. `b` stays, lanes 2 and 3 are held by
  // music and wind, and `a` gets the fourth.
  expect(written(derive(moved, { prev }).audio)).toBe("b | music | wind | a")
  // Both are placed on lane 2 by hand, and the scene is reversed to show that its order doesn't
  // decide. The one that was there already keeps the lane.
  const placed = hint("placed", "audio", { music: 2, a: 2 })
  expect(written(derive(moved.toReversed(), { prev, ...placed }).audio)).toBe("b | music | wind | a")
})

test("a sound that made way for another goes back once there is room", () => {
  // At 0 the talk ends just as the door begins, so they share a lane. At 2 it runs to 5 and
  // overlaps the door.
  const film = (start: number) => [clip("audio", "talk", start, start + 3), clip("audio", "door", 3, 4)]
  const before = derive(film(0))
  const pushed = derive(film(2), { prev: before.lanes })
  expect(written(pushed.audio)).toBe("talk | door | ")
  // `homes` has to be handed on along with the lanes, as it remembers where the door came from.
  // Once the door is back, nothing is left to remember.
  const back = derive(film(0), { prev: pushed.lanes, homes: pushed.homes })
  expect(written(back.audio)).toBe("talk door |  | ")
  expect(back.homes).toEqual({})
})

test("the renders of a loop hold a lane each", () => {
  // Three nodes with one id and one source. A number at the end of the key tells them apart, and
  // without it they would fight over one lane entry.
  const renders = Array.from({ length: 3 }, () => clip("rect", "r", 0, 5))
  let tracks = derive(renders)
  // Repeated with its own result as the hint, the layout must not drift.
  for (let again = 0; again < 3; again++) tracks = derive(renders, { prev: tracks.lanes })
  expect(renders.map((render) => tracks.keys.get(render))).toEqual(["index.tsx:r~0", "index.tsx:r~1", "index.tsx:r~2"])
  expect(tracks.lanes.video).toEqual({ "index.tsx:r~0": 1, "index.tsx:r~1": 2, "index.tsx:r~2": 3 })
})

test("a clip with a computed id stays on its lane, whatever number it has in its file", () => {
  // The number is the element's place in its file, which shifts as soon as something is added or
  // removed before it.
  const film = (number: number) => [
    clip("rect", "b", 0, 5, { __source: `index.tsx:@${number}`, __keyed: "rect" }),
    clip("rect", "c", 6, 9, { __source: `index.tsx:@${number + 1}`, __keyed: "rect" }),
  ]
  // The placed key has number 1 and the held key has none. Both must find their clip by its id,
  // also in the second scene, where `b` has number 0.
  const placed = { video: { "index.tsx:@1#b": 3 } }
  const before = derive(film(1), { prev: { video: { "index.tsx:@#c": 2 } }, placed })
  expect(written(before.video)).toBe(" | c | b")
  expect(written(derive(film(0), { prev: before.lanes, placed }).video)).toBe(" | c | b")
})

test("clips that didn't change stay the same objects", () => {
  const still = clip("video", "still", 0, 5)
  const moving = clip("video", "moving", 6, 9)
  const before = derive([still, moving])
  // The node is changed in place, so the earlier clips can't be compared through it; their own
  // recorded times have to show the difference.
  moving.props.to = 8
  const after = keepClips(before, derive([still, moving]))
  for (const side of ["video", "audio"] as const) {
    const [last, next] = [before[side][0]!.clips, after[side][0]!.clips]
    // Identity matters here and not equality: the untouched clip has to be the very same object.
    expect(next[0]).toBe(last[0])
    expect(next[1]).toMatchObject({ node: moving, end: 8 })
  }
  // One video lies on both sides, and its picture and its sound need different keys.
  expect(renameKey(after.video[0]!.clips[0]!)).not.toBe(renameKey(after.audio[0]!.clips[0]!))
})

test("no hint makes a lane contradict the picture, or show three clips at one moment", () => {
  // A fixed seed makes every run draw the same scenes. The product stays below 2 ** 53, so the
  // arithmetic is exact, and the first draw below 12 is 48271 % 12 = 7.
  let drawn = 1
  const below = (limit: number) => {
    drawn = (drawn * 48271) % 2147483647
    return drawn % limit
  }
  for (let scenes = 0; scenes < 300; scenes++) {
    // Starts lie from 0 to 11 and ends from 12 to 20, so all nine clips overlap one another, the
    // hardest case for the lanes.
    const clips = Array.from({ length: 9 }, (_, i) => rect(`c${i}`, below(12), 12 + below(9)))
    const lanes = () => Object.fromEntries(clips.map(({ id }) => [id!, below(6)]))
    // Held lanes are drawn for each scene and placed ones for every second scene. The hints reach
    // from 0 to 5, so some of them name no lane at all.
    const hints = { ...hint("prev", "video", lanes()), ...(scenes % 2 === 0 && hint("placed", "video", lanes())) }
    const stack = derive(clips, hints).stacks.video
    for (const [i, lower] of stack.entries()) {
      // The stack is in paint order: what comes later and overlaps in time lies over this clip.
      const over = stack.slice(i + 1).filter((upper) => upper.start < lower.end && lower.start < upper.end)
      for (const upper of over) {
        const takesOver = lower.start < upper.start && lower.end < upper.end
        // An upper clip that takes over may share the lane, and otherwise it must be at least one
        // higher.
        expect(upper.lane).toBeGreaterThanOrEqual(takesOver ? lower.lane : lower.lane + 1)
      }
      // Counting at the start of each clip is enough, because the number of clips at one moment
      // only grows where one begins.
      const together = stack.filter(
        (each) => each.lane === lower.lane && each.start <= lower.start && lower.start < each.end,
      )
      expect(together.length).toBeLessThanOrEqual(2)
    }
  }
})

/*
 * Checks which clips play at a moment and which wait on a first frame. Small scenes are mounted
 * and their timing resolved, then `clipsAt` is asked about one time, with playback on throughout.
 * Most cases go through `at`, which turns both lists into short strings of an id and a second of
 * the source. Those about pace, waiting time and cost call `clipsAt` directly, as the strings
 * leave these out.
 */
import { expect, test } from "vitest"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { mount, node } from "../../../../runtime/scene/test-tree"
import { resolveWorld } from "../../../../runtime/timing/resolve"
import { clipsAt } from "./playing-clips"

const clip = (id: string, props: Props) => node("video", { id, src: "a.mp4", ...props })

function resolved(...elements: SceneNode[]) {
  // Every source reports 60 seconds, so no clip here needs a real file.
  const world = mount(node("stage", {}, node("scene", {}, ...elements)))
  return { scene: world.scenes()[0]!, spans: resolveWorld(world.stage, { info: () => ({ duration: 60 }) }) }
}

/** What plays and what waits, each with its second of the source. */
function at(time: number, elements: SceneNode[], loop?: [number, number]) {
  const { scene, spans } = resolved(...elements)
  const { playing, parked } = clipsAt(scene, time, spans, true, loop)
  // Rounding to thousandths keeps floating-point noise out of the string comparison.
  const written = (node: SceneNode, local: number) => `${node.id} ${Math.round(local * 1000) / 1000}`
  return {
    playing: playing.map(({ node, clock }) => written(node, clock.local)),
    parked: parked.map(({ node, pictured }) => written(node, pictured)),
  }
}

const first = clip("first", { end: 2 })
/**
 * What opens it lies two containers deep, so finding "inner 5" takes a descent through both the
 * sequence and the group.
 */
const nested = (start: number) => {
  const inner = node("group", {}, clip("inner", { end: 1, sourceIn: 5 }))
  return node("sequence", { start }, inner, clip("later", { start: 1, end: 2 }))
}

test.each<[string, number, SceneNode[], string[], string[]]>([
  [
    "the next clip waits on its first frame",
    1.5,
    [first, clip("next", { start: 2, sourceIn: 3 })],
    ["first 1.5"],
    ["next 3"],
  ],
  ["so does what a nested sequence opens with", 1.5, [first, nested(2)], ["first 1.5"], ["inner 5"]],
  ["what is far away does not", 1.5, [first, nested(5)], ["first 1.5"], []],
  ["a film inside a box is a picture without sound", 0, [node("rect", { end: 2 }, clip("a", {}))], [], []],
  ["what is hidden does neither", 0, [clip("a", { hidden: true }), clip("b", { hidden: true, start: 0.5 })], [], []],
  [
    "a second is one of real time on faster clocks, too",
    0.25,
    [node("group", { playbackRate: 2 }, clip("early", { end: 1 }), nested(2), clip("late", { start: 3 }))],
    ["early 0.5"],
    ["inner 5"],
  ],
  [
    "a clip plays at the speed of all that hold it",
    1,
    [node("group", { playbackRate: 2 }, clip("fast", { playbackRate: 3 }))],
    ["fast 6"],
    [],
  ],
])("%s", (_name, time, elements, playing, parked) => {
  expect(at(time, elements)).toEqual({ playing, parked })
})

test("what a loop starts with waits at its end, unless it is what plays", () => {
  const inner = node("sequence", {}, clip("start", { end: 2, sourceIn: 3 }))
  const long = [inner, clip("end", { start: 2, end: 8 })]
  expect(at(4.5, long, [1, 6]).parked).toEqual([])
  // The loop ends in 0.5 seconds and starts anew at 1, which is second 3 + 1 = 4 of the first
  // clip's source. At 4.5 the end was still 1.5 seconds off, beyond the one second of preroll.
  expect(at(5.5, long, [1, 6])).toEqual({ playing: ["end 3.5"], parked: ["start 4"] })
  expect(at(5.5, long).parked).toEqual([])
  expect(at(5.5, [clip("only", { end: 8 })], [1, 6])).toEqual({ playing: ["only 5.5"], parked: [] })
})

test("what waits tells when it plays, in real time, and how fast", () => {
  const early = clip("early", { end: 1 })
  const inner = node("sequence", { start: 2, playbackRate: 3 }, clip("inner", { sourceIn: 5 }))
  const fast = resolved(node("group", { playbackRate: 2 }, early, inner))
  // The group's clock stands at 0.5, so the start at 2 comes in (2 - 0.5) / 2 = 0.75 real seconds,
  // and the pace is 2 × 3 = 6.
  expect(clipsAt(fast.scene, 0.25, fast.spans, true).parked).toMatchObject([{ pictured: 5, pace: 6, inS: 0.75 }])
  const round = resolved(clip("start", { end: 2 }), clip("end", { start: 2, end: 8 }))
  expect(clipsAt(round.scene, 5.5, round.spans, true, [1, 6]).parked).toMatchObject([
    { pictured: 1, pace: 1, inS: 0.5 },
  ])
})

test("a frame looks only at what is near the playhead", () => {
  const nestedTimes = (depth: number): SceneNode => {
    const clips = Array.from({ length: 10 }, (_, i) => clip(`${depth}-${i}`, { start: i, end: i + 1 }))
    return node("sequence", { start: 0, end: 10 }, ...clips, ...(depth > 0 ? [nestedTimes(depth - 1)] : []))
  }
  const many = Array.from({ length: 200 }, (_, i) => clip(`${i}`, { start: i, end: i + 1 }))
  // Depth 20 makes 21 levels with 210 clips, of which at most 45 may come back.
  for (const [elements, most] of [
    [many, 8],
    [[nestedTimes(20)], 45],
  ] as const) {
    const { scene, spans } = resolved(...elements)
    const { playing, parked } = clipsAt(scene, 5.5, spans, true)
    expect(playing.length + parked.length).toBeLessThanOrEqual(most)
    const looks: unknown[] = []
    const { get } = spans
    // Counting begins after the first call, so only lookups of the second one fail the test.
    spans.get = (node) => {
      looks.push(node)
      return get.call(spans, node)
    }
    clipsAt(scene, 5.6, spans, true)
    expect(looks).toEqual([])
  }
})

/*
 * Checks the way from a fader to the source. Clips are built with levels of their own or with
 * keyframes, snapshot() takes hold of those levels, and shiftEdits() turns a shift into edits,
 * which `writes` boils down to one value per element. The rest covers the fader's law, drags on it
 * and the text of a level.
 */
import { expect, test } from "vitest"
import type { Props } from "../../../../runtime/scene/node"
import { node } from "../../../../runtime/scene/test-tree"
import { clip } from "../test-scene"
import { dbAfterDrag, dbShifted, dbText, dbToPos, posToDb } from "./fader"
import { clipAt, type LevelProp, raiseSilence, shiftEdits, snapshot } from "./lane-levels"

const sound = (id: string, props: Props = {}, keys: Partial<Record<LevelProp, number[]>> = {}) => {
  // Each keyframe gets a source of its own, such as `index.tsx:c-volume-0`, so the expected edits
  // can name it.
  const tracks = Object.entries(keys).map(([property, values]) => {
    const frames = values.map((value, i) =>
      node("keyframe", { __source: `index.tsx:${id}-${property}-${i}`, time: i, value }),
    )
    return node("keyframeTrack", { property }, ...frames)
  })
  return clip("audio", id, 0, 5, props, tracks)
}

/** What the edits write, by the id of each element. */
const writes = (edits: ReturnType<typeof shiftEdits>) =>
  Object.fromEntries(edits.map(({ source, props }) => [source.slice("index.tsx:".length), Object.values(props!)[0]]))

// Clip `c` has keyframes, so its written -20 is passed over and 0 and -12 become 3 and -9. Pan 95
// + 10 stops at 100. A level that ends where it was, like 15 at the top or a shift that rounds
// away, gives no edit.
test.each([
  [
    "each clip by the same amount, by its keyframes if it has some",
    "volume",
    3,
    [sound("a", { volume: -6 }), sound("b"), sound("c", { volume: -20 }, { volume: [0, -12] })],
    { a: -3, b: 3, "c-volume-0": 3, "c-volume-1": -9 },
  ],
  [
    "pan apart from volume",
    "pan",
    10,
    [sound("a", { volume: -3 }, { pan: [-50, 95] })],
    { "a-pan-0": -40, "a-pan-1": 100 },
  ],
  ["volume apart from pan", "volume", 1, [sound("a", { volume: -3 }, { pan: [-50] })], { a: -2 }],
  ["no further than the fader goes", "volume", 3, [sound("a", { volume: 14 }), sound("b", { volume: 15 })], { a: 15 }],
  ["silence not at all", "volume", 6, [sound("a", { volume: -Infinity })], {}],
  ["nothing by less than can be written", "volume", 0.001, [sound("a")], {}],
  ["without noise of calculation", "volume", 0.4, [sound("a", { volume: -3.37 })], { a: -2.97 }],
  ["the renders of a loop once", "volume", 1, [sound("a"), sound("a")], { a: 1 }],
] as const)("a lane's control moves %s", (_name, prop, by, clips, expected) => {
  expect(writes(shiftEdits(snapshot(clips, prop), by, prop))).toEqual(expected)
})

test("from silence only the silent clips come up", () => {
  const clips = [sound("a", { volume: -Infinity }), sound("b", { volume: -6 })]
  // Silence is first put at the foot of the fader, -96, and 76 more makes -20. Clip `b` is
  // filtered out before the shift.
  expect(writes(shiftEdits(raiseSilence(snapshot(clips, "volume")), 76, "volume"))).toEqual({ a: -20 })
})

test("a lane's control speaks for the clip at the playhead", () => {
  // An end is exclusive: 8 lies in neither clip, as does 5 in the gap, and both fall back to the
  // first.
  const clips = [
    { start: 2, end: 4 },
    { start: 6, end: 8 },
  ] // prettier-ignore
  expect([7, 5, 8].map((time) => clipAt(clips, time))).toEqual([clips[1], clips[0], clips[0]])
  expect(clipAt([], 0)).toBeUndefined()
})

test("the fader's law leads there and back", () => {
  expect([-Infinity, -96, 0, 15, 99].map(dbToPos)).toEqual([0, 0, 0.76, 1, 1])
  for (const db of [-96, -73, -40, -6.5, 0, 14.9]) expect(posToDb(dbToPos(db))).toBeCloseTo(db, 9)
  // The straight line would give about -95.6 here, but heights under 0.001 count as off.
  expect(posToDb(0.0005)).toBe(-96)
})

test("a drag moves a level by its height on the fader, in tenths of a dB", () => {
  expect([0, -1000, 1000].map((down) => dbAfterDrag(0, down))).toEqual([0, 15, -96])
  // 12 of 150 pixels lower the height from 0.76 to 0.68, a third of the way from -6 to 0 dB, hence
  // -4. The fine drag goes down only 0.016, to 0.744.
  const [coarse, fine] = [dbAfterDrag(0, 12), dbAfterDrag(0, 12, true)]
  expect(coarse).toBe(-4)
  expect(fine).toBe(-0.8)
  expect([dbShifted(-40, 3), dbShifted(14, 3), dbShifted(-95, -3)]).toEqual([-37, 15, -96])
  expect([-96, 0, 3, -6.5].map(dbText)).toEqual(["-∞ dB", "+0.0 dB", "+3.0 dB", "-6.5 dB"])
})

/*
 * Checks how lane settings are stored and how lane commands pick the elements they act on.
 * Settings go through `withLanes`, which drops undefined values and then lanes with nothing left,
 * so results are compared with the exact objects that would be kept. The other tests derive lanes
 * from small scenes, as locks, loops, cuts and nesting decide which elements a lane stands for.
 */
import { expect, test } from "vitest"
import { clip, derive } from "../test-scene"
import type { LaneState } from "../tracks"
import { splitClones, splitLocked } from "./guards"
import { activeLane, elementsOf, ownersOfLane, planLaneProp, sounding } from "./lane-elements"
import { laneHeight, nextHeight, withHeight, withoutHeights } from "./lane-heights"
import { isSwitchedOn, type LaneSwitch, laneName, renamed, switched, withLanes } from "./lane-state"

test.each(["target", "syncLock", "locked", "solo"] satisfies LaneSwitch[])(
  "%s leaves nothing behind when it is switched there and back",
  (name) => {
    const atFirst = isSwitchedOn({}, "A1", name)
    // Targets and sync locks start on, so only their `false` is kept; for the other two it is
    // `true`. Going back writes undefined, which removes the lane's entry.
    const lanes = withLanes({}, ["A1"], switched(name, !atFirst))
    expect(isSwitchedOn({ lanes }, "A1", name)).toBe(!atFirst)
    expect(isSwitchedOn({ lanes }, "A2", name)).toBe(atFirst)
    expect(withLanes({ lanes }, ["A1"], switched(name, atFirst))).toEqual({})
  },
)

test("a lane's own name is one that it doesn't have anyway", () => {
  const lane = { id: "V2", side: "video", n: 2 } as const
  expect(renamed(lane, "  Titles ")).toEqual({ name: "Titles" })
  // An empty name and the default one both become undefined, which overrides the kept "x" and so
  // clears it.
  for (const typed of ["", " ", "Video 2"])
    expect(withLanes({ lanes: { V2: { name: "x" } } }, ["V2"], renamed(lane, typed))).toEqual({})
  expect(laneName({}, lane)).toBe("Video 2")
})

test.each([
  ["captions are all alike", "caption", { height: 90 }, 28],
  ["collapsed", "video", { height: 90, collapsed: true }, 22],
  ["by the preset", "audio", {}, 56],
  ["never out of reach", "video", { height: 300 }, 220],
] as const)("lane heights: %s", (_name, side, state, height) => {
  // The order of the checks matters: captions ignore a height of their own, and a collapsed lane
  // ignores its 90 before any clamping.
  expect(laneHeight(side, state, "Normal")).toBe(height)
})

test("heights are set without touching the rest", () => {
  const lanes: Record<string, LaneState> = { V1: { collapsed: true, locked: true, height: 26 }, A1: { height: 26 } }
  // Setting a height also expands V1, as a collapsed lane wouldn't show it. A2 had no settings and
  // gets an entry.
  expect(withHeight({ lanes }, ["V1", "A2"], 64)).toEqual({
    V1: { locked: true, height: 64 },
    A1: { height: 26 },
    A2: { height: 64 },
  })
  // A1 had nothing but a height, so its whole entry goes.
  expect(withoutHeights({ lanes })).toEqual({ V1: { collapsed: true, locked: true } })
  // The switch lies at 50: 49 still grows to 64, while 50 shrinks to 30.
  expect([22, 49, 50, 64, 30].map(nextHeight)).toEqual([64, 64, 30, 30, 64])
})

test("hiding a lane hides all that isn't locked, and shows it again when all was hidden", () => {
  const [a, b, c] = [clip("rect", "a", 0, 1, { hidden: true }), clip("rect", "b", 1, 2), clip("rect", "c", 2, 3)]
  const owners = ownersOfLane(derive([a, b, c]).video[0]!)
  const hide = planLaneProp(owners, "hidden", (node) => node === c)
  // One visible element is enough to make the command hide, so `a` gets an edit too although it is
  // hidden already.
  expect(hide).toMatchObject({ value: true, held: 1 })
  expect(hide.edits.map(({ source }) => source)).toEqual(["index.tsx:a", "index.tsx:b"])
  for (const each of owners) each.props.hidden = true
  expect(planLaneProp(owners, "hidden", () => false).edits[0]!.props).toEqual({ hidden: undefined })
})

test("a lane sounds by its elements: a cut clip counts once, and so do the renders of a loop", () => {
  const cut = clip("audio", "cut", 0, 4, {
    src: "a.mp4",
    keep: [
      [0, 2],
      [3, 5],
    ],
  }) // prettier-ignore
  const renders = [clip("audio", "r", 5, 6), clip("audio", "r", 7, 8)]
  const lanes = derive([cut, ...renders, clip("video", "silent", 0, 4, { src: "silent.mp4" })])
  const heard = [...lanes.video, ...lanes.audio].flatMap((lane) => sounding(lane))
  // `sounding` removes repeats only within one lane, so `elementsOf` runs again over all of them.
  // Both renders have the address "index.tsx:r", and the first one stands for them.
  expect(elementsOf(heard).map(({ id }) => id)).toEqual(["cut", "r"])
})

test("lane commands mean the lane last pressed, then that of the selection", () => {
  const name = clip("text", "name", 0, 5)
  const names = clip("group", "names", 0, 5, {}, [name])
  const shot = clip("rect", "shot", 0, 5)
  const shots = clip("sequence", "shots", 0, 5, {}, [shot])
  const lanes = derive([clip("video", "v", 0, 5), names, shots, clip("captions", "c", 0, 5)])
  expect(activeLane(lanes, "A2", [names])?.id).toBe("A2")
  // A2 is filtered out with its side before the pressed lane is looked for, so the selection
  // decides.
  expect(activeLane(lanes, "A2", [names], ["caption", "video"])?.id).toBe("V2")
  // No audio lane holds the selected group, and the fallback is A1 because audio is the first side
  // asked for.
  expect(activeLane(lanes, undefined, [names], ["audio"])?.id).toBe("A1")
  expect(activeLane(lanes, "C1", [])?.id).toBe("C1")
  expect(activeLane({ ...lanes, captions: [] }, "C1", [])?.id).toBe("V1")
  // What lies in a group is on its lane, and a sequence is where its clips are.
  expect([name, shot, shots].map((node) => activeLane(lanes, undefined, [node])?.id)).toEqual(["V2", "V3", "V3"])
})

test("edits leave alone what is locked, and what a loop renders more than once", () => {
  expect(splitLocked([1, 2, 3], (n) => n === 2)).toEqual({ free: [1, 3], held: 1 })
  const [first, second, plain] = [clip("rect", "r", 0, 1), clip("rect", "r", 2, 3), clip("rect", "p", 4, 5)]
  const { keys } = derive([first, second, plain])
  const inside = clip("rect", "inside", 0, 1)
  // Even the first render counts as cloned, since an edit at its address would change the second
  // as well. `inside` has no key, being no owner on a lane, and passes as loose.
  expect(splitClones([first, plain, inside, second], keys)).toEqual({ loose: [plain, inside], cloned: 2 })
})

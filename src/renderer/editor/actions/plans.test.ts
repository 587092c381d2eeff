/*
 * Checks the functions that plan edits, apart from the editor's interface. Most of the longer
 * tests open a small film, plan edits on its nodes, write them and compare the lines of source
 * that come out. The others call a function with plain numbers or a tree built by hand.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { splitLocalProps } from "../../../main/projects/history/edit-source"
import { mount, node } from "../../../runtime/scene/test-tree"
import type { Edit } from "../../../shared/source/edits"
import { TestFilm } from "../cuts/test-film"
import { planDuplicate } from "./clipboard/copies"
import { cutWithin } from "./cutting/frame-or-cut"
import { type AlignMode, alignOffsets } from "./selection/align"
import { planArrange } from "./selection/arrange"
import { losesLook, planGroup, planUngroup } from "./selection/group"
import { shuttleRate } from "./shuttle"

/**
 * Writes the planned edits on top of an empty plan that shifts nothing.
 */
const write = (film: TestFilm, edits: Edit[]) => film.write({ edits: [], delta: 0 }, edits)
/**
 * Ids are looked up in index.tsx. The `!` hides a wrong id, which would come through as undefined.
 */
const nodes = (film: TestFilm, ...ids: string[]) => ids.map((id) => film.node(`index.tsx:${id}`)!)

// The boxes span 0 to 200. For "hcenter" the first has 180 to spare, so it should start at 90, and
// at scale 2 that is an offset of 45. For "hdist" the widths take 120, which leaves two gaps of
// 40: the middle box goes from 40 to 60, an offset of 10.
test.each<[AlignMode, number[]]>([
  ["left", [0, -20, -70]],
  ["hcenter", [45, 20, -35]],
  ["right", [90, 60, 0]],
  ["hdist", [0, 10, 0]],
])("boxes are lined up: %s", (mode, expected) => {
  // Drawn at twice their size.
  const box = (x: number, w: number) => ({ x, y: 0, w, h: 10, scale: 2 })
  const boxes = [box(0, 20), box(40, 40), box(140, 60)]
  const scene = { x: 0, y: 0, w: 400, h: 400 }
  expect(alignOffsets(boxes, scene, mode).map(({ x }) => x)).toEqual(expected)
})

// The reach is half a frame at 25 fps, 0.02 s. From 20.07 the cut at 20.08 is 0.01 away and the
// one at 20.04 is too far; from 20.05 it is the other way round.
test.each([
  [20.07, 20.08],
  [20.05, 20.04],
  [10, undefined],
])("the cut nearest to %d within a frame is at %s", (time, cut) => {
  const clips = [
    { start: 11.08, end: 20.08 },
    { start: 9, end: 20.04 },
  ]
  expect(cutWithin(clips, time, 0.5 / 25)).toBe(cut)
})

// A single box is measured against the scene: (100 - 20) / 2 puts it at 40, which is 20 further
// down, or 10 at scale 2.
test("one box is lined up with its scene", () => {
  const [offset] = alignOffsets([{ x: 20, y: 20, w: 20, h: 20, scale: 2 }], { x: 0, y: 0, w: 200, h: 100 }, "vcenter")
  expect(offset).toEqual({ x: 0, y: 10 })
})

test("elements that are grouped take their captions along", async () => {
  const film = await TestFilm.open(
    `<rect id="a" />
     <video id="v" src="a.mp4" />
     <text id="t">T</text>
     <captions id="words" src="a.srt" follow="v" />`,
    25,
  )
  // Captions can't be grouped without the clip they follow.
  expect(planGroup(nodes(film, "words", "a"), "pending:g")).toMatchObject({ error: /Select that clip too/ })
  // The captions aren't selected here, yet they go into the group because they follow "v".
  const edits = planGroup(nodes(film, "a", "v"), "pending:g")
  if ("error" in edits) throw new Error(edits.error)
  await write(film, edits)
  expect(await film.lines()).toEqual([
    '<group name="Group" id="new1">',
    '<rect id="a" />',
    '<video id="v" src="a.mp4" />',
    '<captions id="words" src="a.srt" follow="v" />',
    "</group>",
    '<text id="t">T</text>',
  ])
})

// The group takes over x 200, so 300 becomes 100 and 200 becomes 0. The audio has no position and
// stays untouched. Ungrouping has to give back the very same lines.
test("a group begins where what it holds does, and ungrouping puts all back", async () => {
  const film = await TestFilm.open(
    '<rect id="a" x={300} y={40} />\n<text id="t" x={200}>T</text>\n<audio id="s" />',
    25,
  )
  const before = await film.lines()
  const edits = planGroup(nodes(film, "a", "t", "s"), "pending:g", { x: 200, y: 0 })
  if ("error" in edits) throw new Error(edits.error)
  await write(film, edits)
  expect(await film.lines()).toEqual([
    '<group name="Group" x={200} id="new1">',
    '<rect id="a" x={100} y={40} />',
    '<text id="t" x={0}>T</text>',
    '<audio id="s" />',
    "</group>",
  ])
  await write(film, planUngroup(nodes(film, "a")[0]!.parent!))
  expect(await film.lines()).toEqual(before)
})

// Times inside run twice as fast from second 1: "a" starts at 1 + 1 / 2 = 1.5 and ends at 1 + 2 /
// 2 = 2. The text would end at 11 and is cut at the group's end, 5. "late" would start at 5.5,
// after that end, so it is hidden to stay unseen. The key's value moves by the group's x, from 5
// to 105, but its time stays, as the text now has the playback rate itself.
test("what is ungrouped stays where and when it was", async () => {
  const film = await TestFilm.open(
    `<group id="g" x={100} start={1} end={5} playbackRate={2} opacity={0.5}>
     <rect id="a" x={10} start={1} end={2} />
     <text id="t" end={20}>
     <keyframeTrack id="track" property="x">
     <keyframe id="key" time={1} value={5} />
     </keyframeTrack>
     </text>
     <video id="talk" src="a.mp4" keep={[[0, 1], [2, 3]]} />
     <rect id="late" start={9} end={10} />
     </group>`,
    25,
  )
  const [group] = nodes(film, "g")
  // The group's opacity is on none of the lines below, and this is what tells of such a loss
  // beforehand.
  expect(losesLook(group!)).toBe(true)
  await write(film, planUngroup(group!))
  expect(await film.lines()).toEqual([
    '<rect id="a" x={110} start={1.5} end={2} playbackRate={2} />',
    '<text id="t" end={5} start={1} playbackRate={2} x={100}>',
    '<keyframeTrack id="track" property="x">',
    '<keyframe id="key" time={1} value={105} />',
    "</keyframeTrack>",
    "</text>",
    '<video id="talk" src="a.mp4" keep={[[0, 1], [2, 3]]} start={1} playbackRate={2} x={100} />',
    '<rect id="late" start={5.5} end={6} hidden playbackRate={2} x={100} />',
  ])
})

// Elements that move together keep their order, and the back is still after the marker. Each copy
// lands right after its own original and gets a new id, though the JSX carries the old one.
test("elements go to the front, to the back and beside themselves", async () => {
  const film = await TestFilm.open('<marker id="m" time={1} />\n<rect id="a" />\n<rect id="b" />\n<rect id="c" />', 25)
  const order = async () => (await film.lines()).map((line) => / id="(\w+)"/.exec(line)![1]).join(" ")
  await write(film, planArrange(nodes(film, "a"), true))
  expect(await order()).toBe("m b c a")
  await write(film, planArrange(nodes(film, "c", "a"), false))
  expect(await order()).toBe("m c a b")
  await write(film, planDuplicate(nodes(film, "c", "b").map((node) => ({ node, jsx: `<rect id="${node.id}" />` }))))
  expect(await order()).toBe("m c new1 a b new2")
})

test("the copy of a scene isn't the one that the project opens with", async () => {
  const film = await TestFilm.open("<rect />", 25)
  const [scene] = nodes(film, "main")
  const copies = planDuplicate([{ node: scene!, jsx: `<scene id="main" active width={64} />` }])
  // splitLocalProps() comes between plan and file, and only its `edits` are written.
  await write(film, splitLocalProps(copies).edits)
  // `active` must be gone from the copy, while its width is kept.
  expect(await readFile(join(film.dir, "index.tsx"), "utf8")).toMatch(/<scene id="\w+" width=\{64\} x=\{2120\} \/>/)
})

// "Main copy" is already taken, so the copy of "Main" gets a number. The copy of "Main copy" adds
// the word once more.
test("copies of a scene have names of their own", () => {
  const stage = node("stage", { __source: "a:stage" }, ...["Main", "Main copy"].map((name) => node("scene", { name })))
  const copied = mount(stage)
    .scenes()
    .map((node) => ({ node, jsx: "<scene />" }))
  const names = planDuplicate(copied).map(({ props }) => props?.name)
  expect(names).toEqual(["Main copy 2", "Main copy copy"])
})

// The same direction again doubles the speed, up to 4. The opposite one doesn't slow down step by
// step but goes straight to speed 1 the other way.
test.each([
  [0, 1, 1],
  [1, 1, 2],
  [4, 1, 4],
  [4, -1, -1],
  [-1, -1, -2],
] as const)("a shuttle at speed %s goes on in direction %s at %s", (rate, direction, next) => {
  expect(shuttleRate(rate, direction)).toBe(next)
})

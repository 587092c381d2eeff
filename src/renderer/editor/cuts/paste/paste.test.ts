/*
 * Exercises pasting end to end on a small scene: clips go in as clipboard items, a planner turns
 * them into edits, and the film writes them so that the resulting source lines or frame numbers
 * can be compared. Some items are cut out of the film itself, others are written by hand to reach
 * one rule, such as a locked lane or a lost `follow`. Each test opens its own film at 25 frames a
 * second, so a frame lasts 0.04 s.
 */
import { expect, test } from "vitest"
import { serializeElements } from "../../../../main/edit/read-source"
import type { ClipboardItem } from "../../elements/clipboard"
import { TestFilm } from "../test-film"
import { planLift } from "../time/lift"
import { type PasteTarget, placeNew, planPaste } from "./paste"
import { planPasteInsert } from "./paste-insert"
import { pieceItem, rangePieces } from "./pieces"

const FILM = `
  <video id="a" src="silent.mp4" end={2} />
  <video id="b" src="silent.mp4" start={2} sourceIn={10} sourceOut={14} playbackRate={2} />
  <text id="t" start={1} end={3}>T</text>
  <captions id="words" src="words.srt" end={8} />`

const LANES = new Set(["V1", "V2"])

/** What a copy of this range of the film holds. */
async function copied(film: TestFilm, start: number, end: number): Promise<ClipboardItem[]> {
  // Must run before the lift is written, since the pieces are read from the scene as it stands
  // now.
  const pieces = rangePieces(film.ctx(), { start, end }, LANES)
  // `rangePieces` leaves out clips without a source, so the assertion holds.
  const sources = pieces.map(({ clip }) => clip.source!)
  const texts = await serializeElements(film.dir, sources)
  return pieces.map((piece, i) => pieceItem(piece, texts[i]!.jsx!))
}

/**
 * Takes the timeline as it is at the call, so a target made before a write would not know the
 * lanes that the write filled.
 */
const target = (film: TestFilm, hasClip = true): PasteTarget => ({
  stage: "index.tsx:stage",
  sceneX: 2120,
  scenes: [{ props: { name: "Main" } }],
  place: { parent: "index.tsx:main" },
  timeline: film.timeline(),
  // Gives the same answer for any id, which is enough to tell a `follow` that holds from one that
  // is dropped.
  hasClip: () => hasClip,
})

test("what a lift takes is pasted as it was, on a frame, under the captions", async () => {
  const film = await TestFilm.open(FILM, 25)
  const items = await copied(film, 1.6, 2.4)
  await film.write(planLift(film.ctx(), { start: 1.6, end: 2.4 }, LANES))
  const left = await film.lines()
  // 5.01 s is frame 125.25, which snaps to 125, so the copies start at 5. The second video is
  // asked for at 5.41 and snaps to 5.4. It plays 0.4 s at double rate, hence `sourceOut` 10 + 0.8.
  const pasted = planPaste(items, target(film), 5.01)
  if ("error" in pasted) throw new Error(pasted.error)
  expect(pasted).toMatchObject({
    end: expect.closeTo(5.8),
    landed: [{ asked: { video: 1 } }, {}, { asked: { video: 1 } }],
  })
  await film.write({ edits: pasted.edits, delta: 0 })
  expect(await film.lines()).toEqual([
    ...left.slice(0, -1),
    '<video id="new2" src="silent.mp4" end={5.4} sourceIn={1.6} start={5} />',
    '<video id="new3" src="silent.mp4" start={5.4} sourceIn={10} sourceOut={10.8} playbackRate={2} end={5.8} />',
    '<text id="new4" start={5} end={5.8}>T</text>',
    ...left.slice(-1),
  ])
})

test("a pasted scene has a name and a place of its own, and the project opens with the one that it did", async () => {
  const film = await TestFilm.open(FILM, 25)
  const jsx = '<scene id="main" name="Main" active width={640} />'
  // With no clips beside the scene the lane loop has no turns, so the infinite shift that an empty
  // list of spans gives is never used.
  const pasted = planPaste([{ jsx, tag: "scene", name: "Main", file: "index.tsx" }], target(film), 0)
  expect(pasted).toMatchObject({
    edits: [{ jsx: expect.not.stringContaining("active"), props: { x: 2120, name: "Main copy" } }],
  })
})

test("a paste is refused where no lane takes it", async () => {
  const film = await TestFilm.open(FILM, 25, { locked: ["V1", "V2", "V3"] })
  const item: ClipboardItem = { jsx: '<text id="x">X</text>', tag: "text", file: "index.tsx", span: [0, 1] }
  expect(planPaste([item], target(film), 5)).toEqual({
    error: "Every video track is locked or has its target off. Target one to paste here.",
  })
})

test("sounds that are pasted together each get a lane to themselves", async () => {
  const film = await TestFilm.open('<audio id="a" src="a.wav" end={4} />', 25)
  const sound: ClipboardItem = { jsx: '<audio id="x" src="b.wav" />', tag: "audio", file: "index.tsx", span: [0, 2] }
  const later: ClipboardItem = { ...sound, span: [2, 3] }
  // The clip on lane 1 lasts until 4. Three sounds at 1 to 3 therefore take lanes 2, 3 and 4, and
  // the one at 3 to 4 finds lane 2 free again.
  expect(planPaste([sound, sound, sound, later], target(film), 1)).toMatchObject({
    landed: [2, 3, 4, 2].map((audio) => ({ asked: { audio } })),
  })
})

test("sounds that follow one another are pasted onto one lane", async () => {
  const film = await TestFilm.open(FILM, 25)
  const items = Array.from({ length: 9 }, (_, i): ClipboardItem => {
    // Fifths of a second are five whole frames, so snapping leaves no overlap between neighbours
    // beyond rounding error.
    const span: [number, number] = [i / 5, (i + 1) / 5]
    return { jsx: `<audio id="n${i}" src="note.wav" />`, tag: "audio", file: "index.tsx", span }
  })
  const pasted = planPaste(items, target(film), 1)
  expect(pasted).toMatchObject({ landed: items.map(() => ({ asked: { audio: 1 } })) })
})

test("captions follow the copy of their clip, or nothing when theirs is not there", async () => {
  const film = await TestFilm.open(FILM, 25)
  const clip: ClipboardItem = { jsx: '<video id="v" src="silent.mp4" />', tag: "video", file: "a.tsx", span: [0, 1] }
  const words = { ...clip, jsx: '<captions id="w" src="a.srt" follow="v" />', tag: "captions" }
  const paste = async (...items: ClipboardItem[]) => {
    // `hasClip` is false here, so only a clip copied along can keep `follow` alive.
    const pasted = planPaste(items, target(film, false), 9)
    if ("error" in pasted) throw new Error(pasted.error)
    await film.write({ edits: pasted.edits, delta: 0 })
    return (await film.lines()).at(-1)
  }
  expect(await paste(clip, words)).toBe('<captions id="new2" src="a.srt" follow="new1" />')
  // Without its clip the captions lose `follow` and get the playhead as their start.
  expect(await paste(words)).toBe('<captions id="new3" src="a.srt" start={9} />')
})

test("a paste that inserts opens its time, and its copies keep their distance", async () => {
  const film = await TestFilm.open(FILM, 25)
  const item = (start: number, end: number): ClipboardItem => {
    return { jsx: `<rect id="r${start}" />`, tag: "rect", file: "index.tsx", span: [start, end], ends: true }
  }
  const items = [item(2, 3), item(4, 6)]
  const insertAt = (...items: ClipboardItem[]) =>
    planPasteInsert(film.ctx(), items, "index.tsx:main", 2, film.timeline(), () => false)
  const words = { ...item(2, 3), jsx: '<captions id="w" src="a.srt" follow="gone" />', tag: "captions" }
  expect(insertAt(words).inserts[0]!.props).toEqual({ follow: undefined, start: 2, end: 3 })
  // Sources are made anew on every call, so the expected order is built from the result itself.
  const spots = insertAt(words, item(2, 3), item(3, 4)).inserts.map(({ source, after }) => [source, after])
  // Captions would be hidden below the pictures that come with them.
  expect(spots).toEqual([[spots[0]![0], undefined], [spots[1]![0], "index.tsx:a"], [spots[2]![0], spots[1]![0]]]) // biome-ignore format: short
  const { plan, inserts, landed } = insertAt(...items)
  await film.write(plan, inserts)
  // The copies span 2 to 6 with their gap of one second, so `b` moves from 2 to 6 s, frame 150,
  // and still plays from 10 s of its file, frame 250.
  expect(film.frames()).toMatchObject({ a: [0, 50, 0], b: [150, 200, 250], new2: [50, 75], new3: [100, 150] })
  expect(plan.delta).toBe(4)
  // Hints that were there before stay, and a side without any comes back as an empty object.
  expect(placeNew({ video: { a: 2 }, caption: { w: 1 } }, landed)).toEqual({
    video: { a: 2, [landed[0]!.source]: 1, [landed[1]!.source]: 1 },
    audio: {},
    caption: { w: 1 },
  })
})

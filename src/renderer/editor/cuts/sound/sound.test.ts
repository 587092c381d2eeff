/*
 * Checks the sound edits against real source text: fades and crossfades, taking a video's sound
 * apart and putting it back, links between elements, and the offset between a picture and its
 * sound. Most tests open a film, write the planned edits and read the lines back, so each step
 * works on what the one before it wrote. The tests for links and offsets need no film and call the
 * functions on plain values.
 */
import { expect, test } from "vitest"
import type { Edit } from "../../../../shared/source/edits"
import type { Timed } from "../clips/timed"
import { TestFilm } from "../test-film"
import { endsToFade, planCrossfades } from "./crossfades"
import { type FadePhase, gainFade, planFade } from "./fades"
import { addLink, dropLink, linkedWith, withLinks } from "./links"
import { type SyncClip, syncOffsets } from "./sync-offsets"
import { canMerge, placeSound, planMerge, planUnlink, planUnlinks } from "./unlink"

/**
 * The node is looked up again at each call, so a plan made after a write sees the fades which that
 * write left.
 */
const fadesIn = (film: TestFilm) => (clip: Timed, phase: FadePhase) => {
  const fade = gainFade(film.node(clip.source!)!, phase)
  return fade && { source: fade.node.source, duration: fade.duration }
}
const fade = (film: TestFilm, id: string, phase: FadePhase, seconds: number) =>
  planFade(film.clip(id), phase, seconds, 25, fadesIn(film))

test("a fade is made, changed and taken away", async () => {
  const film = await TestFilm.open('<audio id="a" src="a.wav" end={4} playbackRate={2} />', 25)
  // 3.01 s is 75.25 frames, which rounds to 75, or 3 s of the scene. At double speed that is
  // written as 6 s of the clip's own clock.
  await film.write(fade(film, "a", "out", 3.01))
  const line = '<audio id="a" src="a.wav" end={4} playbackRate={2}>'
  expect(await film.lines()).toEqual([line, '<animation type="gain" duration={6} phase="out" id="new1" />', "</audio>"])
  // The other fade leaves a second of room.
  expect(fade(film, "a", "in", 5)).toMatchObject({ delta: 1 })
  await film.write(fade(film, "a", "out", 1))
  expect((await film.lines())[1]).toContain("duration={2}")
  // A quarter of a frame rounds to none, which removes the element instead of writing a fade of
  // length 0.
  await film.write(fade(film, "a", "out", 0.01))
  expect((await film.lines()).join("")).not.toContain("animation")
})

test("a crossfade goes on a cut between clips, not between the parts of one", async () => {
  // At 24 frames a second, `a` ends at 1.2 where `talk` begins. The parts of `talk` meet at 2.2
  // and end at 3.2, which leaves a gap before `z`.
  const film = await TestFilm.open(
    `<audio id="a" src="a.wav" end={1.2} />
     <audio id="talk" src="b.wav" start={1.2} keep={[[0, 1], [2, 3]]} />
     <audio id="z" src="c.wav" start={4} end={5.2} />`,
    24,
  )
  const cross = (playhead: number, ...selected: string[]) => {
    const ends = endsToFade(film.ctx(), selected.map(film.clip), playhead)
    return planCrossfades(film.ctx(), ends, fadesIn(film))
  }
  // The cut nearest to 2.1 is the one at 2.2, where both ends are joined to the other part, so no
  // end is free to fade.
  expect(cross(2.1).error).toMatch(/not an element of its own/)
  expect(cross(1).edits).toHaveLength(2)
  await film.write(cross(0, "a", "z"))
  const fades = (await film.lines()).filter((line) => line.includes("gain"))
  // `a` has no neighbour at its head, so that fade lasts 1 s. Its tail has 0.2 s of room left: 4.8
  // frames round to 5, or 0.208 s. `talk` gets its half of the crossfade, 0.5 s, and `z` touches
  // nothing on either side, so it fades like a clip alone.
  expect(fades.map((line) => line.replace(/ id=.*/, ""))).toEqual([
    // The fades of a short clip share its length.
    '<animation type="gain" duration={1}',
    '<animation type="gain" duration={0.208} phase="out"',
    '<animation type="gain" duration={0.5}',
    '<animation type="gain" duration={1}',
    '<animation type="gain" duration={0.208} phase="out"',
  ])
  // Planning the same again finds each fade at its length already. The room for the head of `a` is
  // now only 0.992 s, but that still rounds to 24 frames.
  expect(cross(0, "a", "z").edits).toEqual([])
})

/**
 * Holds children for both sides: `look` belongs to the picture, `in` and `vol` to the sound. The
 * captions follow the video, and have to follow the sound once it is an element of its own.
 */
const INSIDE = `
  <keyframeTrack id="look" property="opacity" />
  <animation id="in" type="gain" duration={0.5} />
  <keyframeTrack id="vol" property="volume" />
</video>
<captions id="words" src="a.srt" follow="v" />`

test.each([
  ["a plain one", '<video id="v" src="a.mp4" start={1} end={5} sourceIn={2} volume={-6}>'],
  ["a muted one", '<video id="v" src="a.mp4" width={100} muted>'],
  ["a cut one", '<video id="v" src="a.mp4" start={1} keep={[[0, 1], [2, 3]]} pan={20}>'],
])("a video that is unlinked and linked again is written as it was: %s", async (_name, video) => {
  const film = await TestFilm.open(video + INSIDE, 25)
  const before = await film.lines()
  const clip = film.ctx().clips.find(({ tag }) => tag === "video")!
  const edits = (made: Edit[]) => film.write({ edits: [], delta: 0 }, made)
  await edits(planUnlink(film.node(clip.source!)!, "pending:sound", { id: "sound" }))
  const unlinked = await film.lines()
  expect(unlinked.at(-1)).toContain('follow="sound"')
  expect(unlinked.slice(0, 3)).toEqual([
    expect.stringContaining("muted"),
    '<keyframeTrack id="look" property="opacity" />',
    "</video>",
  ])
  expect(unlinked.slice(3, 7).join("")).toMatch(/^<audio src="a.mp4".*gain.*volume.*<.audio>$/)
  const [picture, sound] = [film.node("index.tsx:v")!, film.node("index.tsx:sound")!]
  expect(canMerge(picture, sound, film.span)).toBe(true)
  await edits(planMerge(picture, sound))
  // Compares the whole source, so a `muted` that was there before, the order of the children and
  // what the captions follow must all come back.
  expect(await film.lines()).toEqual(before)
})

test("one side of a video moves away, and only the sound keeps its lane", async () => {
  const film = await TestFilm.open('<video id="v" src="a.mp4" start="30f" end="00:05" />', 25)
  const edits = planUnlink(film.node("index.tsx:v")!, "pending:s", { id: "s", soundBy: 2 })
  await film.write({ edits: [], delta: 0 }, edits)
  // `30f` counts as one second here although the film runs at 25 frames a second, so 2 s later the
  // sound starts at 3 and ends at 7. The picture keeps its times as they were written.
  expect(await film.lines()).toEqual([
    '<video id="v" src="a.mp4" start="30f" end="00:05" muted />',
    '<audio src="a.mp4" start={3} end={7} id="s" />',
  ])
  const placed = { video: { v: 1 }, audio: { v: 3, music: 2 } }
  // The number 3 in `audio` passes from the video to the new sound, while the video's own place
  // and that of `music` stay.
  expect(placeSound(placed, "v", "s", 3)).toEqual({ video: { v: 1 }, audio: { s: 3, music: 2 } })
})

test("several videos are unlinked at once, a cut clip as a whole, and each sound keeps its lane", async () => {
  const film = await TestFilm.open(
    `<video id="a" src="a.mp4" end={4} />
     <video id="talk" src="b.mp4" keep={[[0, 1], [2, 3]]} />`,
    25,
  )
  // Both parts of `talk` are passed in, yet they must give one `<audio>` with the whole `keep`,
  // not one for each part.
  const parts = ["a", "talk~0", "talk~1"].map((id) => film.node(`index.tsx:${id}`)!)
  const { edits, sounds, placed } = planUnlinks(parts, film.timeline().tracks)
  await film.write({ edits: [], delta: 0 }, edits)
  expect((await film.lines()).map((line) => line.replace(/ id="new\d"/, ""))).toEqual([
    '<video id="a" src="a.mp4" end={4} muted />',
    '<audio src="a.mp4" end={4} />',
    '<video id="talk" src="b.mp4" keep={[[0, 1], [2, 3]]} muted />',
    '<audio src="b.mp4" keep={[[0, 1], [2, 3]]} />',
  ])
  const [plain, cut] = sounds
  // `sounds` has one name for each new element, but a cut sound is placed part by part, here with
  // both parts on the same lane.
  expect(placed).toEqual({ audio: { [plain!]: 1, [`${cut}~0`]: 2, [`${cut}~1`]: 2 } })
})

test("links join into groups of at least two", () => {
  expect(linkedWith([["a", "b"]], "b")).toEqual(["a", "b"])
  // `b` brings in its whole group where it stands, and `a`, already there by then, is not
  // repeated.
  expect(withLinks([["a", "b"]], ["c", "b", "a"])).toEqual(["c", "a", "b"])
  // Groups that the link doesn't touch come first, and the joined one goes to the end.
  expect(addLink([["a", "b"], ["d", "e"]], ["b", "c"])).toEqual([["d", "e"], ["a", "b", "c"]]) // biome-ignore format: short
  expect(dropLink([["a", "b"], ["c", "d", "e"]], ["a", "c"])).toEqual([["d", "e"]]) // biome-ignore format: short
})

test("a sound that was moved away from its video tells by how much", () => {
  const clip = (tag: string, start: number, more?: Partial<SyncClip>): SyncClip => {
    return {
      source: tag,
      tag,
      src: "a.mp4",
      muted: true,
      start,
      end: start + 5,
      sourceIn: 0,
      rate: 1,
      scale: 1,
      ...more,
    }
  }
  // Each side tells its distance from the other, so the signs are opposite. No offset is given for
  // 0.01 s, less than a frame at 30 a second, for another file, or for a sound that plays seconds
  // 20 to 25 of the file while the picture plays 0 to 5.
  const picture = clip("video", 0)
  expect([...syncOffsets([picture, clip("audio", 1)], 30)]).toEqual([["audio", 1], ["video", -1]]) // biome-ignore format: short
  for (const sound of [clip("audio", 0.01), clip("audio", 1, { src: "b.mp4" }), clip("audio", 1, { sourceIn: 20 })]) {
    expect(syncOffsets([picture, sound], 30).size).toBe(0)
  }
})

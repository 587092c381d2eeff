/*
 * Checks that a clip placed by `syncTo` goes along whole when an edit moves, trims or retimes the
 * clip it names. The tests open a small film at 25 frames a second, write a plan to it, and
 * compare frame positions or source lines with what is expected.
 */
import { expect, test } from "vitest"
import type { Props } from "../../../../runtime/scene/node"
import type { Plan } from "../plan/plan"
import { TestFilm } from "../test-film"
import { planExtract, planInsertTime } from "../time/lift"
import { planRippleDelete } from "../time/ripple-delete"
import { lanesOf } from "../trim/edit-points"
import { planStretch } from "../trim/slip-slide"
import { planRipple } from "../trim/trim"

const FILM = `
  <video id="a" src="a.mp4" end={4} sourceIn={4} />
  <video id="b" src="a.mp4" start={4} end={9} sourceIn={2} />
  <video id="cam" src="b.mp4" syncTo="b" sourceIn={2} end={8} />`
const set = (props: Props): Plan => ({ edits: [{ kind: "set", source: "index.tsx:b", props }], delta: 0 })

// `by` is in frames, so -25 is one second earlier. When `b` begins 0.4 s later in its file, its
// start stays at 4 while `sourceIn` grows to 2.4, so the file itself plays 10 frames earlier. A
// new speed or a `keep` leaves `cam` nothing to go by: it stays at 0 and loses its `syncTo`.
test.each<[string, (film: TestFilm) => Plan, by: number, isInSync: boolean]>([
  ["the clip before is trimmed", (film) => planRipple(film.ctx(), film.clip("a"), "out", -1), -25, true],
  ["its clip begins later in its file", (film) => planRipple(film.ctx(), film.clip("b"), "in", 0.4), -10, true],
  ["the clip before goes", (film) => planRippleDelete(film.ctx(), [film.clip("a")]), -100, true],
  ["time closes", (film) => planExtract(film.ctx(), { start: 1, end: 2 }, lanesOf(film.ctx().clips)), -25, true],
  ["time opens", (film) => planInsertTime(film.ctx(), 1, 2, lanesOf(film.ctx().clips)), 50, true],
  ["its clip gets another start", () => set({ start: 6 }), 50, true],
  ["its clip gets another speed", (film) => planStretch(film.ctx(), film.clip("b"), "out", -1), 0, false],
  ["its clip is cut by its words", () => set({ keep: [[0, 1]] }), 0, false],
])("a second camera stays whole when %s", async (_what, plan, by, isInSync) => {
  const film = await TestFilm.open(FILM, 25)
  const [start, end, sourceIn] = film.frames().cam!
  await film.write(plan(film))
  const now = film.frames().cam!
  for (const [i, frame] of [start! + by, end! + by, sourceIn!].entries())
    expect(Math.abs(now[i]! - frame)).toBeLessThan(1)
  expect((await film.lines()).join().includes('syncTo="b"')).toBe(isInSync)
})

test("a second camera that goes on longer than its clip closes up where time is taken out behind that", async () => {
  const film = await TestFilm.open(FILM.replace("end={9}", "end={6}"), 25)
  await film.write(planExtract(film.ctx(), { start: 6.4, end: 7.2 }, lanesOf(film.ctx().clips)))
  // Taking out 6.4 to 7.2 removes 20 frames, so what played at frames 180 to 200 now lies at 160
  // to 180.
  expect(film.frames().new1!.map(Math.round)).toEqual([160, 180, expect.any(Number)])
})

test("nothing is written for clips that an edit leaves alone", async () => {
  // `off` runs at twice the speed of `b`, so the two are no pair even before the edit, and that
  // alone must not rewrite it.
  const film = await TestFilm.open(`${FILM}\n<video id="off" src="a.mp4" playbackRate={2} syncTo="b" />`, 25)
  const before = await film.lines()
  await film.write({ edits: [{ kind: "set", source: "index.tsx:a", props: { x: 9 } }], delta: 0 })
  expect((await film.lines()).slice(1)).toEqual(before.slice(1))
})

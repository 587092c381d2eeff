import { expect, test } from "vitest"
import type { Plan } from "../plan/plan"
import { TestFilm } from "../test-film"
import { planLift } from "../time/lift"
import { planRippleDelete } from "../time/ripple-delete"
import { planSlide, planSlip } from "../trim/slip-slide"
import { planRipple, planTrim } from "../trim/trim"

const SEQUENCE = `
  <rect id="r" end={1} />
  <sequence id="s" start={1} playbackRate={2}>
  <video id="a" src="a.mp4" start={1} end={3} />
  <video id="b" src="a.mp4" start={3} end={7} />
  </sequence>`
const GROUP = `
  <rect id="r" end={1} />
  <group id="g" start={1}>
  <text id="in" start={4} end={6}>In</text>
  </group>`
const BOX = `
  <rect id="card" start={1} end={6}>
  <solidPaint id="paint" color="red">
  <keyframeTrack id="track" property="opacity">
  <keyframe id="key" time="30f" value={1} />
  </keyframeTrack>
  </solidPaint>
  <video id="film" src="a.mp4" />
  <text id="title" start={2} end={4}>Title</text>
  </rect>`
const SYNCED = `
  <video id="a" src="a.mp4" start={1} end={3} />
  <video id="cam" src="b.mp4" syncTo="a" />
  <text id="t" start={3} end={4}>T</text>`

const deleted = (film: TestFilm) => planRippleDelete(film.ctx(), [film.clip("r")])

/** The lines that change, by what they begin with. */
test.each<[string, string, (film: TestFilm) => Plan, string[]]>([
  [
    "a sequence moves as one when all of its clips do",
    SEQUENCE,
    deleted,
    ['<sequence id="s" start={0} playbackRate={2}>'],
  ],
  [
    "a clip in a sequence is written on the sequence's clock",
    SEQUENCE,
    (film) => planRipple(film.ctx(), film.clip("a"), "out", -0.4),
    ['<video id="a" src="a.mp4" start={1} end={2.2} />', '<video id="b" src="a.mp4" start={2.2} end={6.2} />'],
  ],
  ["a group that shows from its first clip on moves by what it is asked", GROUP, deleted, ['<group id="g" start={0}>']],
  [
    "what is in a box stays on screen when its head is trimmed",
    BOX,
    (film) => planTrim(film.ctx(), film.clip("card"), "in", 0.4),
    [
      '<rect id="card" start={1.4} end={6}>',
      '<keyframe id="key" time={0.6} value={1} />',
      '<video id="film" src="a.mp4" start={-0.4} />',
      '<text id="title" start={1.6} end={3.6}>Title</text>',
    ],
  ],
  [
    "a synced clip is trimmed in its file alone",
    SYNCED,
    (film) => planTrim(film.ctx(), film.clip("cam"), "in", 0.4),
    ['<video id="cam" src="b.mp4" syncTo="a" sourceIn={0.4} />'],
  ],
])("%s", async (_name, elements, plan, changed) => {
  const film = await TestFilm.open(elements, 25)
  const before = await film.lines()
  await film.write(plan(film))
  expect((await film.lines()).filter((line) => !before.includes(line))).toEqual(changed)
})

test("the second half of a cut box goes on where the first one ends", async () => {
  const film = await TestFilm.open(BOX, 25)
  await film.write(planLift(film.ctx(), { start: 3, end: 4 }, new Set(["V1"])))
  expect((await film.lines()).slice(9)).toEqual([
    '<rect id="new1" start={4} end={6}>',
    '<solidPaint id="new2" color="red">',
    '<keyframeTrack id="new3" property="opacity">',
    '<keyframe id="new4" time={-2} value={1} />',
    "</keyframeTrack>",
    "</solidPaint>",
    '<video id="new5" src="a.mp4" start={-3} />',
    '<text id="new6" start={-1} end={1}>Title</text>',
    "</rect>",
  ])
})

test("a synced clip can't be moved against its sound", async () => {
  const film = await TestFilm.open(SYNCED, 25)
  const cam = film.clip("cam")
  for (const plan of [planSlide(film.ctx(), cam, 1), planSlip(film.ctx(), cam, 1)])
    expect(plan.error).toMatch(/syncTo decides/)
})

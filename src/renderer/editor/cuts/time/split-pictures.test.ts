/*
 * Checks that cutting or stretching clips leaves the right picture on each frame. Films are made
 * from seeded random numbers, `pictures` writes down which file and which source frame every film
 * frame shows, the edit is written to the film, and the list is taken again and compared. Where
 * the list is of files only, the picture numbers are stripped first.
 */
import { expect, test } from "vitest"
import { seeded } from "../../../../main/edit/test-random"
import { clocks, inSpan } from "../../../../runtime/timing/spans"
import { exactRate, shownFrame } from "../../../../shared/frame-rate"
import { frameTime } from "../../../../shared/time"
import { TestFilm } from "../test-film"
import { planStretch } from "../trim/slip-slide"
import { planAddEdit } from "./add-edit"

const exact = (fps: number) => exactRate(fps).value

/** Which picture of which file each frame shows, in footage of that rate. */
function pictures(film: TestFilm, footage: number): string[] {
  const { clips, fps } = film.ctx()
  const length = Math.max(...clips.map(({ end }) => end))
  return Array.from({ length: Math.round(length * fps) }, (_, frame) =>
    clips
      .flatMap(({ source }) => {
        const node = film.node(source!)!
        const span = film.span(node)!
        const time = inSpan(span, frameTime(0, frame, fps))
        // A clip that does not play at this time adds nothing. A gap therefore gives an empty
        // string, and two clips on one frame are joined by "and", so both show up in a comparison.
        return time === null ? [] : `${node.props.src} ${shownFrame(clocks(span, time).pictured, footage)}`
      })
      .join(" and "),
  )
}

/** Clips one behind the other, each a bit longer than a second. */
function randomFilm(random: () => number, speeds: readonly number[], written: (seconds: number) => number): string {
  let start = 0
  const lines = speeds.map((speed, i) => {
    const [from, end] = [written(random() * 20), written(start + 1 + random())]
    // The source time at which the clip ends by its speed: from 3, 1.5 seconds at speed 2 end at
    // 6. Either way of writing the trim below gives the same length, up to rounding.
    const to = Math.round((from + (end - start) * speed) * 1000) / 1000
    const trim = random() < 0.5 ? `end={${end}}` : `sourceOut={${to}}`
    const line = `<video id="c${i}" src="${i}.mp4" start={${start}} sourceIn={${from}} ${trim} playbackRate={${speed}} />`
    start = end
    return line
  })
  return lines.join("\n")
}

async function splitAtRandom(film: TestFilm, random: () => number): Promise<void> {
  for (let i = 0; i < 5; i++) {
    // Read again on each round, since the split before it has changed the clips.
    const { clips, fps } = film.ctx()
    const frame = Math.round(random() * Math.max(...clips.map(({ end }) => end)) * fps)
    await film.write(planAddEdit(film.ctx(), frame / fps, clips))
  }
}

/**
 * The time of the nearest frame, to the millisecond: at 30 frames, 1.24 becomes frame 37 and is
 * written 1.233. `byHand` rounds to hundredths instead and so can land between frames.
 */
const onFrames = (fps: number) => (seconds: number) => Math.round((Math.round(seconds * fps) / fps) * 1000) / 1000
const byHand = (seconds: number) => Math.round(seconds * 100) / 100

test.each([23.976, 25, 29.97, 30, 60])("at %s frames a second splits change no frame", async (fps) => {
  for (const written of [onFrames(exact(fps)), byHand]) {
    // Seeded anew in each round, so both ways of writing start from the same random numbers.
    const random = seeded(fps + 3)
    const film = await TestFilm.open(randomFilm(random, [1, 2, 0.5, 1.3], written), fps)
    const before = [fps, 24].map((footage) => pictures(film, footage))
    await splitAtRandom(film, random)
    expect([fps, 24].map((footage) => pictures(film, footage))).toEqual(before)
  }
})

test.each([1, 0.5, 1.3, 2])("splits of a cut clip change no frame at speed %s", async (speed) => {
  const random = seeded(8)
  const at = onFrames(30)
  // Each range starts within a second of its base and ends two to three seconds after it, so the
  // ranges stay in order and never touch.
  const keep = [0, 5, 10].map((second) => [at(second + random()), at(second + 2 + random())])
  const clip = `<video id="talk" src="talk.mp4" playbackRate={${speed}} keep={${JSON.stringify(keep)}} />`
  const film = await TestFilm.open(clip, 30)
  const before = pictures(film, 30)
  await splitAtRandom(film, random)
  expect(pictures(film, 30)).toEqual(before)
})

test("a clip that is stretched up to the next one ends where that starts", async () => {
  const random = seeded(2)
  for (const fps of [24, 29.97, 60]) {
    const at = (frame: number) => Math.round((frame / exact(fps)) * 1000) / 1000
    const [frames, gap] = [100 + Math.floor(random() * 300), 1 + Math.floor(random() * 40)]
    const film = await TestFilm.open(
      `<video id="a" src="a.mp4" sourceIn={${at(30)}} sourceOut={${at(30 + frames)}} />
       <video id="b" src="b.mp4" start={${at(frames + gap)}} end={${at(frames + gap + 20)}} />`,
      fps,
    )
    await film.write(planStretch(film.ctx(), film.clip("a"), "out", gap / exact(fps)))
    const shown = pictures(film, fps).map((picture) => picture.replace(/ \d+/g, ""))
    // One blank frame at the seam, or one that shows both files, would break this list.
    expect(shown).toEqual([...Array(frames + gap).fill("a.mp4"), ...Array(20).fill("b.mp4")])
  }
})

test("a split clip goes on over its cuts also after the film got another rate", async () => {
  const random = seeded(5)
  const whole = randomFilm(random, [1, 2, 1, 0.5, 1.3], onFrames(30))
  const film = await TestFilm.open(whole, 30)
  await splitAtRandom(film, random)
  const split = (await film.lines()).join("\n")
  for (const fps of [24, 25, 29.97, 60]) {
    // Both texts are opened at the new rate, because the uncut clip at that rate is the measure,
    // not the film at 30.
    const [before, after] = await Promise.all([whole, split].map((lines) => TestFilm.open(lines, fps)))
    for (const footage of [fps, 30, 50]) {
      expect(pictures(after!, footage), `at ${fps}, footage at ${footage}`).toEqual(pictures(before!, footage))
    }
  }
})

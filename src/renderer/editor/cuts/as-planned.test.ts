/*
 * Compares what a plan predicts with what the film holds once the plan is written, over random
 * films and edits. Each round picks a clip and an edit, works out the clips expected afterwards,
 * writes the plan and reads the film again. Rounds build on one another, so later edits meet what
 * earlier ones left behind. Random numbers come from a seed, so a failure can be repeated.
 */
import { expect, test } from "vitest"
import { seeded } from "../../../main/edit/test-random"
import { exactRate } from "../../../shared/frame-rate"
import type { Edge, Timed } from "./clips/timed"
import { afterPlans } from "./plan/joined"
import type { Plan } from "./plan/plan"
import { TestFilm } from "./test-film"
import { planCloseGaps } from "./time/gaps"
import { planExtract, planInsertTime } from "./time/lift"
import { planRippleDelete } from "./time/ripple-delete"
import { planSlide, planSlip, planStretch } from "./trim/slip-slide"
import { planRipple, planTrim } from "./trim/trim"

test.each([24, 25, 29.97, 30, 60])("at %s frames a second clips land where they were planned to", async (fps) => {
  const frame = 1 / exactRate(fps).value
  for (let seed = 0; seed < 12; seed++) {
    // The rate is part of the seed, so each rate gets films of its own.
    const random = seeded(seed + fps)
    const upTo = (most: number) => Math.floor(random() * most)
    // Times are written in whole milliseconds, off the exact frame: 10 frames at 30 a second
    // become 0.333.
    const film = await TestFilm.open(
      randomFilm(upTo, (frames) => Math.round(frames * frame * 1000) / 1000),
      fps,
    )
    for (let step = 0; step < 4; step++) {
      // Read anew in each step, since the last write may have changed the clips.
      const ctx = film.ctx()
      const clip = ctx.clips[upTo(ctx.clips.length)]!
      const edge: Edge = upTo(2) === 0 ? "in" : "out"
      // From 15 frames back to 14 ahead, zero included.
      const by = (upTo(30) - 15) * frame
      // Starts at frame 0 to 99 and ends at 101 to 120, so the range is never empty or reversed.
      const range = { start: upTo(100) * frame, end: (101 + upTo(20)) * frame }
      // Kept as functions so that only the one drawn is planned.
      const plans: (() => Plan)[] = [
        () => planRipple(ctx, clip, edge, by),
        () => planRippleDelete(ctx, [clip]),
        () => planCloseGaps(ctx),
        () => planExtract(ctx, range, new Set(["V1"])),
        () => planInsertTime(ctx, range.start, 10 * frame, new Set(["V2"])),
        // The parts of a cut clip close up where these would leave a gap.
        ...(clip.joins ? [] : [planTrim, planStretch].map((plan) => () => plan(ctx, clip, edge, by))),
        ...(clip.joins ? [] : [() => planSlide(ctx, clip, by), () => planSlip(ctx, clip, by)]),
      ]
      const plan = plans[upTo(plans.length)]!()
      // Worked out before the write, from the same `ctx` that the plan was made with.
      const planned = inFrames(afterPlans(ctx, [plan]).clips, frame)
      const before = await film.lines()
      // A plan that reports an error is passed over. A write that fails must be the known refusal,
      // or `isRefusal` fails the test.
      const isWritten = !plan.error && (await film.write(plan).then(() => true, isRefusal))
      if (isWritten) expect(inFrames(film.ctx().clips, frame), `seed ${seed}\n${before.join("\n")}`).toEqual(planned)
    }
  }
})

function randomFilm(upTo: (most: number) => number, at: (frames: number) => number): string {
  const elements = ['<captions id="words" src="words.srt" end={20} />']
  let start = 0
  for (let i = 0; i < 6; i++) {
    const length = 12 + upTo(40)
    const [from, to, into] = [at(start), at(start + length), at(upTo(30))]
    const kinds = [
      `<video id="c${i}" src="a.mp4" start={${from}} end={${to}} sourceIn={${into}} />`,
      `<video id="c${i}" src="silent.mp4" start={${from}} sourceIn={${at(9)}} sourceOut={${at(9 + length)}} />`,
      `<video id="c${i}" src="a.mp4" start={${from}} keep={[[0, ${at(10)}], [${at(20)}, ${at(10 + length)}]]} />`,
      `<audio id="c${i}" src="a.wav" playbackRate={2} start={${from}} end={${to}} />`,
      `<text id="c${i}" start={${from}} end={${to}}>Text</text>`,
      `<sequence id="s${i}" start={${from}}>\n<rect id="c${i}" end={${at(7)}} />\n<rect id="d${i}" start={${at(7)}} end={${at(length)}} />\n</sequence>`, // biome-ignore format: one element
    ]
    // Put in front, so later clips stand earlier in the source and its order differs from that of
    // time.
    elements.unshift(kinds[upTo(kinds.length)]!)
    // The next clip starts between 8 frames before this one's end and 5 after it, which yields
    // overlaps, joins and gaps.
    start += length - upTo(3) * 4 + upTo(2) * 5
  }
  return elements.join("\n")
}

/** When each clip plays, and the frame of its file that it starts with. */
function inFrames(clips: readonly Timed[], frame: number): string[] {
  // A tenth of a frame forgives the milliseconds: 0.333 s at 30 frames is 9.99 and reads 10.0. The
  // small addition also keeps a tiny negative from reading -0.0.
  const rounded = (seconds: number) => (seconds / frame + 1e-4).toFixed(1)
  const written = clips.map((clip) => {
    // Other clips leave the source frame blank, so only their tag and times are compared.
    const isExact = clip.slips && Number.isInteger(clip.rate)
    const shown = isExact ? rounded(clip.sourceIn) : ""
    return `${clip.tag} ${rounded(clip.start)}-${rounded(clip.end)} ${shown}`
  })
  // Sorted, because both sides need the same clips but not the same order.
  return written.sort()
}

/** Time can't open inside a part of a cut clip. */
function isRefusal(error: Error): false {
  // Any other message throws here, so an unexpected failure isn't taken for a refusal.
  expect(error.message).toMatch(/Insert at a join between ranges/)
  return false
}

/*
 * Checks which clips an effect may go on, which edit puts it there and what history calls that
 * edit. Entries come from the real catalog by id, so the expected sentences also depend on the
 * names there. The clips are bare test nodes, with no timeline behind them.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { entryById } from "./catalog"
import { effectLabel, type FitContext, planEffect, refusal } from "./fitting"

/**
 * Each node gets a source made of its tag, such as "index.tsx:video". The planned edits below name
 * their targets by it.
 */
const clip = (tag: string, props = {}, ...children: Parameters<typeof node>[2][]) =>
  node(tag, { __source: `index.tsx:${tag}`, ...props }, ...children)
/**
 * The next line makes it the child of a sequence, because the transition rule looks at the
 * parent's tag. The sequence itself is not needed afterwards.
 */
const inSequence = clip("video")
clip("sequence", {}, inSequence)

test.each<[effect: string, on: ReturnType<typeof node>, side: FitContext["side"], why: string | undefined]>([
  ["effect.blur", clip("video"), "video", undefined],
  ["effect.blur", clip("adjustmentLayer"), undefined, undefined],
  ["effect.blur", clip("video"), "audio", "Blur changes the picture. Drop it on a V clip."],
  ["effect.blur", clip("audio"), undefined, "Blur changes the picture. Drop it on a V clip."],
  ["style.stroke", clip("rect"), undefined, undefined],
  ["style.stroke", clip("group"), undefined, "Stroke needs a box or text, and this clip is neither."],
  ["animation.scramble.in", clip("text"), undefined, undefined],
  ["animation.scramble.in", clip("video"), undefined, "Scramble only works on text."],
  ["audio.gain.out", clip("video"), "audio", undefined],
  ["audio.gain.out", clip("video"), "video", "Fade Out is for sound. Drop it on the clip's A lane."],
  ["audio.gain.in", clip("rect"), undefined, "Fade In is for sound. Use it on an audio clip."],
  ["look.warmFilm", clip("video"), "audio", "Warm Film grades the picture. Drop it on a V clip."],
  [
    "look.warmFilm",
    clip("group"),
    undefined,
    "Warm Film grades a clip's own pixels, and this group has none. Use it on a video, image, shape or text.",
  ],
  [
    "transition.dissolve",
    clip("video"),
    undefined,
    "Cross Dissolve plays between two clips of a sequence. This clip is not in one. Select both clips, choose Add Layer in the Clip menu, and add it again.",
  ],
  ["transition.dissolve", inSequence, undefined, undefined],
])("%s on a clip (%#)", (id, on, side, why) => {
  // `abuts` is true for every row, so a refused transition here is refused for its place, not for
  // a missing neighbour.
  expect(refusal(entryById(id)!, on, { side, abuts: () => true })).toBe(why)
})

test("a transition needs a next clip", () => {
  const why = refusal(entryById("transition.dissolve")!, inSequence, { abuts: () => false })
  expect(why).toBe("Cross Dissolve needs a next clip that starts where this one ends.")
})

test("a look changes the grade that is there, and history says so", () => {
  const look = entryById("look.warmFilm")!
  const graded = clip("video", {}, clip("colorGrade", { exposure: 1 }))
  // The graded clip already holds a `colorGrade` with a source, so its plan is a "set" that names
  // only `look` and leaves `exposure` alone. The plain video has none and gets an "insert".
  const [change, add] = [planEffect(look, graded), planEffect(look, clip("video"))]
  expect([change, add]).toEqual([
    { kind: "set", source: "index.tsx:colorGrade", props: { look: "warmFilm" } },
    { kind: "insert", parent: "index.tsx:video", tag: "colorGrade", props: { look: "warmFilm" } },
  ])
  // The wording depends on how many edits are a "set": none reads "Add", all read "Change look
  // to", and one of two reads "Apply". A single edit leaves out the number of clips.
  expect(
    [[add], [add, add], [change], [change, change], [change, add]].map((edits) => effectLabel(look, edits)),
  ).toEqual([
    "Add Warm Film",
    "Add Warm Film to 2 clips",
    "Change look to Warm Film",
    "Change look to Warm Film on 2 clips",
    "Apply Warm Film to 2 clips",
  ])
})

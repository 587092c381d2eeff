/*
 * Pins down how plans, their labels and publish dates are read, changed and refused. Reading is
 * held to drop what it can't use, while patches and new label lists throw a sentence on the same
 * kind of mistake. The cases share one small workspace list, which the functions under test only
 * read, so they can run in any order.
 */
import { expect, test } from "vitest"
import { type Label, nextColor, planLabels, readLabels, relabel } from "./labels"
import { applyPlanPatch, readPlan } from "./plan"
import { addDays, moveToDay, planDay, planTime, validPublishAt } from "./publish-date"

const LABELS: Label[] = [
  { name: "Shorts", color: "red" },
  { name: "Sponsor", color: "gray" },
]

// 2026-02-29 has the right form but rolls over to 1 March, so its month no longer matches. A time
// without an offset fails, as does an offset beyond 14 hours.
test.each([
  [true, ["2026-11-12", "2028-02-29", "2026-11-12T18:00+05:30", "2026-11-12T18:00:00Z", "1900-01-01"]],
  [true, ["2026-11-12T18:00:00.250-08:00"]],
  [false, ["2026-02-29", "2026-13-01", "12/11/2026", "2026-11-12T18:00", "2026-11-12T25:00Z", "2026-11-12 18:00Z"]],
  [false, ["", "1899-12-31", "0202-11-12", "2026-11-12T18:00+15:00", 3, null]],
])("a publish date is %s for %j", (valid, values) => {
  expect(values.map(validPublishAt)).toEqual(values.map(() => valid))
})

test("a moment falls on the viewer's day and moves in its own offset", () => {
  const late = "2026-11-12T23:30:00-08:00"
  // 23:30 at -08:00 is 07:30 UTC on the 13th, hence 13:00 in Kolkata.
  expect([planDay(late, "Asia/Kolkata"), planTime(late, "Asia/Kolkata")]).toEqual(["2026-11-13", "13:00"])
  expect(planDay(late, "America/Los_Angeles")).toBe("2026-11-12")
  // Kolkata shows the 13th, so a move to the 14th adds one day to the written date, the 12th, and
  // leaves the time and offset alone.
  expect(moveToDay(late, "2026-11-14", "Asia/Kolkata")).toBe("2026-11-13T23:30:00-08:00")
  expect(moveToDay("2026-11-12", "2026-12-01")).toBe("2026-12-01")
  expect([addDays("2026-12-31", 1), addDays("2028-03-01", -1)]).toEqual(["2027-01-01", "2028-02-29"])
})

test("what people wrote by hand is read as far as it makes sense", () => {
  const raw = { stage: "nope", publishAt: "2026-11-12", labels: ["A", 3, "A", " "] }
  expect(readPlan(raw)).toEqual({ publishAt: "2026-11-12", labels: ["A"] })
  expect(readPlan({ notes: "mine" })).toBeUndefined()
  const labels = readLabels([{ name: " Tech  talk ", color: "plaid" }, { name: "tech talk" }, null, { name: " " }])
  expect(labels).toEqual([{ name: "Tech talk", color: "gray" }])
})

test("a patch changes only what it names, and takes labels in the workspace's spelling", () => {
  const patch = { labels: ["sponsor", "SHORTS", "Sponsor"], stage: "scripted" } as const
  const plan = applyPlanPatch(undefined, { ...patch, labels: [...patch.labels] }, LABELS)
  // Compared as text because toEqual would overlook the order of the keys and a publishAt left as
  // undefined.
  expect(JSON.stringify(plan)).toBe('{"stage":"scripted","labels":["Sponsor","Shorts"]}')
  const foreign = { stage: "idea", labels: ["Old"] } as const
  // "Old" is in no workspace list, yet it passes because the plan already carries it.
  expect(applyPlanPatch({ ...foreign, labels: ["Old"] }, { stage: "", labels: ["old", "shorts"] }, LABELS)).toEqual({
    labels: ["Old", "Shorts"],
  })
})

test.each([
  [{ stage: "done" }, '"done" is not a stage; use one of idea, researched'],
  [{ publishAt: "soon" }, '"soon" is not a publish date; pass a date such as 2026-11-12'],
  [{ labels: ["Nope"] }, 'This workspace has no label "Nope"; use one of Shorts, Sponsor, or add it'],
  [{ owner: "me", due: 1 }, 'A plan has stage, publishAt and labels; "owner", "due" is not one of them.'],
  [[], "Pass plan as an object with stage, publishAt or labels."],
])("a patch of %j is refused", (patch, sentence) => {
  // Given a string, toThrow looks for a part of the message, so the rows may stop mid-sentence.
  expect(() => applyPlanPatch({}, patch as object, LABELS)).toThrow(sentence)
})

test("a new list of labels tells what was renamed and what is gone", () => {
  const change = planLabels(LABELS, [{ name: "Clips", from: "shorts" }, { name: "New" }])
  expect(change.labels).toEqual([
    { name: "Clips", color: "red" },
    { name: "New", color: "orange" },
  ])
  // Both spellings of "shorts" become "Clips" and merge; "Other" was never in the old list, so it
  // stays.
  expect(relabel(["shorts", "Sponsor", "Shorts", "Other"], change)).toEqual(["Clips", "Other"])
  expect(nextColor(readLabels("abcdefgh".split("").map((name) => ({ name, color: "red" }))))).toBe("orange")
  expect(() => planLabels(LABELS, [{ name: "A" }, { name: "a" }])).toThrow('"a" is in the list twice')
  expect(() => planLabels(LABELS, [{ name: "A", from: "B" }])).toThrow('There is no label "B" to rename')
})

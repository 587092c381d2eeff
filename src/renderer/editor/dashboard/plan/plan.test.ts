/*
 * Checks the plain functions behind the plan: how days read, what counts as late, which projects a
 * filter keeps, and how a set date is stored. Today, the locale and mostly the time zone are
 * passed in as arguments, so results don't hang on the machine's clock. Only the last test changes
 * the zone of the process.
 */
import { expect, test, vi } from "vitest"
import type { Plan } from "../../../../shared/plan/plan"
import { dayLabel } from "./days"
import { filterByPlan, filterSummary, NO_FILTER, type PlanFilter, pruneFilter } from "./plan-filter"
import { overdue, planSpeech } from "./plan-words"
import { publishAtFrom } from "./publish-at"

// The year shows only where it differs from today's, and the near words win over it: January 1
// reads "Tomorrow" though it lies in 2027.
test.each([
  ["2026-12-31", "Today"],
  ["2027-01-01", "Tomorrow"],
  ["2026-12-30", "Yesterday"],
  ["2026-11-20", "Nov 20"],
  ["2027-01-04", "Jan 4, 2027"],
])("on New Year's Eve %s reads %s", (day, label) => {
  expect(dayLabel(day, "2026-12-31", "en-US")).toBe(label)
})

test("a plan in words tells what is late, and by the viewer's clock", () => {
  const plan = { stage: "editing", publishAt: "2026-11-09", labels: ["Shorts", "Tips"] } as const
  const say = (plan: object | undefined) => planSpeech(plan, "2026-11-10", "en-US", "Asia/Kolkata")
  expect(say({ ...plan, labels: [...plan.labels] })).toBe("Editing, overdue Yesterday, labels Shorts, Tips")
  // 22:00 UTC is 03:30 on the 11th in Kolkata, five and a half hours ahead, so the day moves along
  // with the time.
  expect(say({ publishAt: "2026-11-10T22:00:00Z" })).toBe("publishes Tomorrow, 03:30")
  expect(say(undefined)).toBe("")
  expect(overdue({ ...plan, labels: [], stage: "published" }, "2026-11-10")).toBe(false)
  // The day itself isn't late yet; only an earlier one is.
  expect(overdue({ publishAt: "2026-11-10" }, "2026-11-10")).toBe(false)
})

test("a filter takes any of its stages, but both a stage and a label", () => {
  const rows = [
    { name: "none" },
    { name: "idea", plan: { stage: "idea", labels: ["Shorts"] } },
    { name: "cut", plan: { stage: "editing" } },
    { name: "out", plan: { stage: "published", labels: ["Shorts"] } },
  ] satisfies { name: string; plan?: Plan }[]
  const kept = (filter: Partial<PlanFilter>) =>
    filterByPlan<(typeof rows)[number]>(rows, { ...NO_FILTER, ...filter }).map(({ name }) => name)
  expect(kept({})).toEqual(["none", "idea", "cut", "out"])
  expect(kept({ stages: ["idea", "editing"] })).toEqual(["idea", "cut"])
  // "cut" has a fitting stage but no label, and "out" has the label but not the stage.
  expect(kept({ stages: ["idea", "editing"], labels: ["Shorts", "Tips"] })).toEqual(["idea"])
})

test("a label that is gone filters nothing", () => {
  const filter = { stages: [], labels: ["Shorts", "Gone"] }
  const shorts = { name: "Shorts", color: "red" } as const
  expect(pruneFilter(filter, [shorts]).labels).toEqual(["Shorts"])
  // Compared by identity: an unchanged filter must come back as the same object.
  expect(pruneFilter(filter, [shorts, { name: "Gone", color: "red" }])).toBe(filter)
  expect([filterSummary("Stage", []), filterSummary("Label", ["A"]), filterSummary("Label", ["A", "B"])]).toEqual([
    "Stage",
    "A",
    "2 labels",
  ])
})

test.each([
  ["18:00", "Asia/Kolkata", "2026-07-01", "2026-07-01T18:00:00+05:30"],
  ["09:30", "America/New_York", "2026-07-01", "2026-07-01T09:30:00-04:00"],
  ["07:05", "UTC", "2026-07-01", "2026-07-01T07:05:00+00:00"],
  ["", "Asia/Kolkata", "2026-07-01", "2026-07-01"],
  // The clock goes from 2:00 to 3:00 that night.
  ["02:30", "Europe/Berlin", "2027-03-28", "2027-03-28T03:30:00+02:00"],
])("%j in %s on %s is stored as %s", (time, zone, day, stored) => {
  // Set before the call, since publishAtFrom takes no zone and goes by the clock of the process.
  vi.stubEnv("TZ", zone)
  expect(publishAtFrom(day, time)).toBe(stored)
  vi.unstubAllEnvs()
})

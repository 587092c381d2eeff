/*
 * Checks the calendar's date arithmetic and the order of its entries: which days a week or a month
 * covers, where a step from an anchor lands, how rows group by day, and what date text a drop on
 * another day gives. Days are YYYY-MM-DD strings, so results compare as text. The drop cases at
 * the end set the time zone for themselves.
 */
import { afterEach, expect, test, vi } from "vitest"
import { byDay, entriesOf, entryName, movedTo } from "./by-day"
import { firstDayOfWeek, monthWeeks, periodTitle, shiftAnchor, weekDays, weekdayNames, weekStart } from "./weeks"

const [SUNDAY, MONDAY] = [0, 1]

// Takes back the TZ that the last table stubs, so that no case runs in the zone of the one before.
afterEach(() => vi.unstubAllEnvs())

// With weeks from Monday, Sunday 8 November goes back six days: (0 - 1 + 7) % 7 = 6. The last row
// crosses into the year before.
test.each([
  ["2026-11-12", MONDAY, "2026-11-09"],
  ["2026-11-09", MONDAY, "2026-11-09"],
  ["2026-11-08", MONDAY, "2026-11-02"],
  ["2026-11-12", SUNDAY, "2026-11-08"],
  ["2027-01-03", MONDAY, "2026-12-28"],
])("the week of %s with first day %i starts on %s", (day, firstDay, start) => {
  expect(weekStart(day, firstDay)).toBe(start)
  expect(weekDays(day, firstDay)).toContain(day)
})

// November 2026 begins on a Sunday, so it takes five weeks from Sunday but six from Monday.
// February 2027 has 28 days from a Monday on: exactly four.
test.each([
  ["2026-11-20", MONDAY, 6, "2026-10-26", "2026-12-06"],
  ["2026-11-20", SUNDAY, 5, "2026-11-01", "2026-12-05"],
  ["2027-02-14", MONDAY, 4, "2027-02-01", "2027-02-28"],
])("the month of %s with first day %i takes %i weeks", (day, firstDay, weeks, first, last) => {
  const month = monthWeeks(day, firstDay)
  expect([month.length, month[0]![0], month.at(-1)![6]]).toEqual([weeks, first, last])
})

test.each([
  ["2026-12-29", "week", 1, "2027-01-05"],
  ["2026-01-31", "month", 1, "2026-02-01"],
  ["2026-01-15", "month", -1, "2025-12-01"],
] as const)("from %s a %s by %i is %s", (anchor, view, by, next) => {
  expect(shiftAnchor(anchor, view, by)).toBe(next)
})

test("weeks and names follow the viewer's language", () => {
  // The last tag makes Intl.Locale throw, which counts as Monday.
  expect(["en-US", "en-GB", "de-DE", "not a language"].map((locale) => firstDayOfWeek(locale))).toEqual([0, 1, 1, 1])
  expect(weekdayNames(MONDAY, "en-GB")).toEqual(["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"])
  expect(periodTitle("2026-11-12", "month", MONDAY, "en-US")).toBe("November 2026")
  expect(periodTitle("2026-11-12", "week", MONDAY, "en-US")).toBe("Nov 9 - 15, 2026")
  expect(periodTitle("2026-12-30", "week", MONDAY, "en-US")).toBe("Dec 28, 2026 - Jan 3, 2027")
})

test("a day lists dates alone first, then by the moment, whatever offset each was written in", () => {
  const row = (name: string, publishAt?: string) => ({ name, plan: { publishAt } })
  // By text "late" would come before "early", but 09:00+05:30 is 03:30Z. Numbers in names go by
  // value, 9 before 10.
  const rows = [
    row("late", "2026-11-12T08:00:00Z"),
    row("early", "2026-11-12T09:00:00+05:30"),
    row("take 10", "2026-11-12"),
    row("take 9", "2026-11-12"),
    row("none"),
  ]
  const days = byDay(rows, "UTC")
  expect([...days.keys()]).toEqual(["2026-11-12"])
  expect(days.get("2026-11-12")!.map(({ name }) => name)).toEqual(["take 9", "take 10", "early", "late"])
})

test("a Short with its long video's title is told apart by its scene", () => {
  const video = (scene: string, title: string) => ({ scene, title, publishAt: "2026-11-12", waits: false })
  const videos = [video("short", "sea life"), video("teaser", "Soon")]
  expect(entriesOf([{ name: "Sea life", videos }]).map(entryName)).toEqual(["Sea life", "short · sea life", "Soon"])
})

// The time on the clock stays and the offset follows the zone: 18:00 in New York goes from -04:00
// to -05:00 once summer time ends. In Berlin 02:30 doesn't exist on 2027-03-28 and comes twice on
// 2026-10-25; there the written offset is kept. In Kolkata 23:30-08:00 on the 12th is already the
// 13th, so a move to the 14th adds one day.
test.each([
  ["America/New_York", "2026-10-30T18:00:00-04:00", "2026-11-06", "2026-11-06T18:00:00-05:00"],
  ["Europe/London", "2026-03-27T09:30:15Z", "2026-03-30", "2026-03-30T09:30:15+01:00"],
  ["Europe/Berlin", "2026-10-23T16:00:00Z", "2026-10-30", "2026-10-30T17:00:00Z"],
  ["Europe/Berlin", "2027-03-26T02:30:00+01:00", "2027-03-28", "2027-03-28T02:30:00+01:00"],
  ["Europe/Berlin", "2026-10-23T03:00:00+02:00", "2026-10-25", "2026-10-25T03:00:00+01:00"],
  ["Europe/Berlin", "2026-10-23T02:30:00+02:00", "2026-10-25", "2026-10-25T02:30:00+02:00"],
  ["Europe/Berlin", "2026-10-28T02:30:00+01:00", "2026-10-25", "2026-10-25T02:30:00+01:00"],
  // Written elsewhere: it keeps the clock that it was written by.
  ["Asia/Kolkata", "2026-11-12T23:30:00-08:00", "2026-11-14", "2026-11-13T23:30:00-08:00"],
  ["Asia/Kolkata", "2026-11-12", "2026-11-14", "2026-11-14"],
  ["Asia/Kolkata", undefined, "2026-11-14", "2026-11-14"],
])("in %s %s moves to %s as %s", (zone, publishAt, day, moved) => {
  vi.stubEnv("TZ", zone)
  expect(movedTo(publishAt, day)).toBe(moved)
})

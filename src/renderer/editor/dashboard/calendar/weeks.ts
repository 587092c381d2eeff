import { addDays } from "../../../../shared/plan/publish-date"
import { formatDay, noon } from "../plan/days"

// The days that a calendar shows. `firstDay` is the day with which weeks begin, from 0 for Sunday to 6 for Saturday.

export type CalendarView = "week" | "month"

type Weeks = { firstDay: number }

const weekdayOf = (day: string) => noon(day).getUTCDay()

/** Monday, where the language doesn't tell. */
export function firstDayOfWeek(locale = "en-GB"): number {
  try {
    const { firstDay } = weekInfo(new Intl.Locale(locale))
    return firstDay >= 1 && firstDay <= 7 ? firstDay % 7 : 1
  } catch {
    return 1
  }
}

/** Not all browsers and libraries know it by the same name yet. */
function weekInfo(locale: Intl.Locale): Weeks {
  const { getWeekInfo, weekInfo } = locale as { getWeekInfo?: () => Weeks; weekInfo?: Weeks }
  return getWeekInfo?.call(locale) ?? weekInfo!
}

export function weekStart(day: string, firstDay: number): string {
  return addDays(day, -((weekdayOf(day) - firstDay + 7) % 7))
}

export function weekDays(day: string, firstDay: number): string[] {
  const start = weekStart(day, firstDay)
  return Array.from({ length: 7 }, (_, i) => addDays(start, i))
}

/** The whole weeks that hold a day's month: four to six. */
export function monthWeeks(day: string, firstDay: number): string[][] {
  const last = addDays(shiftAnchor(day, "month", 1), -1)
  const weeks: string[][] = []
  for (let start = weekStart(firstOfMonth(day), firstDay); start <= last; start = addDays(start, 7)) {
    weeks.push(weekDays(start, firstDay))
  }
  return weeks
}

export function viewDays(anchor: string, view: CalendarView, firstDay: number): string[] {
  return view === "week" ? weekDays(anchor, firstDay) : monthWeeks(anchor, firstDay).flat()
}

/** A week or a month on. Months go by their first day, so that no short one is passed over. */
export function shiftAnchor(anchor: string, view: CalendarView, by: 1 | -1): string {
  if (view === "week") return addDays(anchor, 7 * by)
  return firstOfMonth(addDays(firstOfMonth(anchor), by === 1 ? 31 : -1))
}

const firstOfMonth = (day: string) => `${day.slice(0, 8)}01`

/** "November 2026", or "Nov 9 - 15, 2026". */
export function periodTitle(anchor: string, view: CalendarView, firstDay: number, locale: string): string {
  if (view === "month") return formatDay(anchor, locale, { month: "long", year: "numeric" })
  const days = weekDays(anchor, firstDay)
  const format = { day: "numeric", month: "short", year: "numeric", timeZone: "UTC" } as const
  const range = new Intl.DateTimeFormat(locale, format).formatRange(noon(days[0]!), noon(days[6]!))
  return range.replace(/\s*[–—]\s*/, " - ")
}

export function weekdayNames(firstDay: number, locale: string): string[] {
  // Any week will do.
  return weekDays("2026-01-01", firstDay).map((day) => formatDay(day, locale, { weekday: "short" }))
}

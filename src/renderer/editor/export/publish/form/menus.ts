/*
 * Builds the entries of the date and time menus, labelled in the system's language, while the
 * values stay plain day and time strings.
 */
import { addDays } from "../../../../../shared/plan/publish-date"
import { localAt } from "../../../../../shared/publish/schedule"

const DAYS = 120
const QUARTERS = 96

/** The days that can be chosen; one that passed or lies further ahead stands first. */
export function dateOptions(chosen: string, today: string) {
  const year = today.slice(0, 4)
  // Noon keeps the label well inside the day. The year is added only where it differs from
  // today's.
  const dated = (day: string, weekday?: "short") =>
    new Intl.DateTimeFormat(undefined, {
      ...{ weekday, day: "numeric", month: "short" },
      ...(day.slice(0, 4) !== year && { year: "numeric" }),
    }).format(localAt(day, "12:00"))
  const names = ["Today, ", "Tomorrow, "]
  const days = Array.from({ length: DAYS }, (_, index) => {
    const value = addDays(today, index)
    return { value, label: names[index] ? names[index] + dated(value) : dated(value, "short") }
  })
  // Nothing chosen needs no extra entry.
  const isListed = !chosen || days.some(({ value }) => value === chosen)
  return isListed ? days : [{ value: chosen, label: dated(chosen, "short") }, ...days]
}

/** Every quarter of an hour; a time between them stands first. */
export function timeOptions(chosen: string) {
  // The day is arbitrary, as only the time is shown.
  const named = (value: string) => ({
    value,
    label: new Intl.DateTimeFormat(undefined, { hour: "numeric", minute: "2-digit" }).format(
      localAt("2026-01-15", value),
    ),
  })
  const two = (value: number) => String(value).padStart(2, "0")
  // Four entries to the hour: index 37 gives hour 9 and minute 15, so "09:15", and the last, 95,
  // gives "23:45".
  const times = Array.from({ length: QUARTERS }, (_, index) => `${two(Math.floor(index / 4))}:${two((index % 4) * 15)}`)
  return (chosen && !times.includes(chosen) ? [chosen, ...times] : times).map(named)
}

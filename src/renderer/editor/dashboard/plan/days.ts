// Days of the viewer's calendar, as "2026-11-12". They are reckoned and written by the date alone, so that neither a
// time zone nor summer time turns one into its neighbour.

import { createRoot, createSignal } from "solid-js"
import { daysBetween } from "../../../../shared/plan/publish-date"

const MINUTE_MS = 60_000

export const locale = () => navigator.language

/** The day of a moment where the viewer is. */
export function dayOf(date: Date): string {
  const two = (value: number) => String(value).padStart(2, "0")
  return `${String(date.getFullYear()).padStart(4, "0")}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

/** The viewer's day, which turns over while the window stays open. */
export const today = createRoot(() => {
  const [day, setDay] = createSignal(dayOf(new Date()))
  const read = () => setDay(dayOf(new Date()))
  if (typeof window !== "undefined") {
    setInterval(read, MINUTE_MS)
    addEventListener("focus", read)
  }
  return day
})

export function formatDay(day: string, locale: string, format: Intl.DateTimeFormatOptions): string {
  return noon(day).toLocaleDateString(locale, { timeZone: "UTC", ...format })
}

export const noon = (day: string) => new Date(`${day}T12:00:00Z`)

const NEAR: Record<number, string | undefined> = { [-1]: "Yesterday", 0: "Today", 1: "Tomorrow" }

/** A day as people say it: "Today", "Nov 20", "Jan 4, 2027". */
export function dayLabel(day: string, today: string, locale: string): string {
  const year = day.slice(0, 4) === today.slice(0, 4) ? undefined : "numeric"
  return NEAR[daysBetween(today, day)] ?? formatDay(day, locale, { day: "numeric", month: "short", year })
}

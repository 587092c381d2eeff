// The day, or the very moment, on which a video goes out: "2026-11-12", or "2026-11-12T18:00:00+05:30". A date alone is
// the same day everywhere; a date and time falls on the day that the viewer's clock shows.

const FORM =
  /^(\d{4})-(\d\d)-(\d\d)(?:T([01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d{1,3})?)?(?:Z|[+-](?:0\d|1[0-4]):[0-5]\d))?$/

/** An earlier year is one half typed, such as 0202 on the way to 2027. */
const FIRST_YEAR = 1900

const DAY_MS = 86_400_000

/** When a date alone goes out, until its workspace keeps another time. */
export const DEFAULT_PUBLISH_TIME = "18:00"

/** A time of day, as "HH:MM". */
export function validTime(value: unknown): value is string {
  return typeof value === "string" && /^([01]\d|2[0-3]):[0-5]\d$/.test(value)
}

export function validPublishAt(value: unknown): value is string {
  const match = typeof value === "string" && FORM.exec(value)
  if (!match) return false
  const [, year, month, day] = match.map(Number) as [number, number, number, number]
  const date = new Date(Date.UTC(year, month - 1, day))
  return year >= FIRST_YEAR && date.getUTCMonth() === month - 1 && date.getUTCDate() === day
}

/** The day as "YYYY-MM-DD", in the viewer's time zone unless another is named. */
export function planDay(publishAt: string | undefined, timeZone?: string): string | undefined {
  if (!validPublishAt(publishAt)) return undefined
  if (!hasTime(publishAt)) return publishAt
  return clock(publishAt, timeZone).slice(0, 10)
}

/** The time of day as "HH:MM"; a date alone has none. */
export function planTime(publishAt: string | undefined, timeZone?: string): string | undefined {
  if (!validPublishAt(publishAt) || !hasTime(publishAt)) return undefined
  return clock(publishAt, timeZone).slice(11)
}

export function addDays(day: string, days: number): string {
  return new Date(midnight(day) + days * DAY_MS).toISOString().slice(0, 10)
}

export function daysBetween(from: string, to: string): number {
  return Math.round((midnight(to) - midnight(from)) / DAY_MS)
}

/** Moves to the day that a calendar shows; a time stays as it is in its own offset. */
export function moveToDay(publishAt: string | undefined, day: string, timeZone?: string): string {
  if (!validPublishAt(publishAt) || !hasTime(publishAt)) return day
  const shown = planDay(publishAt, timeZone)!
  return addDays(publishAt.slice(0, 10), daysBetween(shown, day)) + publishAt.slice(10)
}

function hasTime(publishAt: string): boolean {
  return publishAt.length > 10
}

function midnight(day: string): number {
  return Date.parse(`${day}T00:00:00Z`)
}

/** What a clock shows at that moment: "2026-11-12T18:00". */
function clock(publishAt: string, timeZone?: string): string {
  const moment = new Date(publishAt)
  // The viewer's own clock is read from the date itself: a calendar asks for a thousand of them at once.
  if (!timeZone) return new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
  // Swedes write a date and time in this order.
  const format = { dateStyle: "short", timeStyle: "short" } as const
  return moment.toLocaleString("sv-SE", { timeZone, ...format }).replace(" ", "T")
}

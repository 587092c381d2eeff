import type { Plan } from "../../../../shared/plan/plan"
import { moveToDay, planDay, planTime } from "../../../../shared/plan/publish-date"
import { byName } from "../list/sort-projects"
import { publishAtFrom } from "../plan/publish-at"

interface Row {
  name: string
  plan?: Plan
}

/** The projects that go out on each day: first those that have the day alone, then by the moment, then by name. */
export function byDay<Planned extends Row>(rows: readonly Planned[], timeZone?: string): Map<string, Planned[]> {
  const days = new Map<string, Planned[]>()
  for (const row of rows) {
    const day = planDay(row.plan?.publishAt, timeZone)
    if (day) days.set(day, [...(days.get(day) ?? []), row])
  }
  for (const planned of days.values()) planned.sort((a, b) => momentOf(a) - momentOf(b) || byName(a, b))
  return days
}

const momentOf = ({ plan }: Row) => (plan!.publishAt!.length > 10 ? Date.parse(plan!.publishAt!) : 0)

/** A publish date on another day. A time that was set by this clock stays what this clock shows, also across summer time. */
export function movedTo(publishAt: string | undefined, day: string): string {
  const moved = moveToDay(publishAt, day)
  const time = planTime(publishAt)
  const isByThisClock = time && publishAt!.startsWith(`${planDay(publishAt)}T${time}`)
  return isByThisClock ? moved.replace(OFFSET, OFFSET.exec(publishAtFrom(day, time))![0]) : moved
}

const OFFSET = /(?:Z|[+-]\d\d:\d\d)$/

import type { Plan } from "../../../../shared/plan/plan"
import { moveToDay, planDay, planTime } from "../../../../shared/plan/publish-date"
import { localAt, localIso } from "../../../../shared/publish/schedule"
import { byName } from "../../ui/lists/by-name"

interface Row {
  name: string
  plan?: Plan
}

/** Each project at its own date, and each of its other videos at theirs. */
export function entriesOf<Planned extends Row & { videos?: readonly Video[] }>(
  rows: readonly Planned[],
): (Planned & { video?: Video })[] {
  return rows.flatMap((row) => [
    row,
    ...(row.videos ?? []).map((video) => {
      const { publishAt, movesTo, waits } = video
      return { ...row, video, movesTo, plan: { publishAt, ...(waits && { stage: "scheduled" as const }) } }
    }),
  ])
}

/** One of a project's videos that goes out on a day of its own. */
export interface Video {
  scene: string
  title: string
  publishAt: string
  movesTo?: string
  waits: boolean
}

/** What an entry is called. A Short often has its long video's title: then its scene tells them apart. */
export function entryName({ name, video, videos = [] }: Row & { video?: Video; videos?: readonly Video[] }): string {
  if (!video) return name
  const isAlike = (other: string) => byName(other, video.title) === 0
  const alike = [name, ...videos.map(({ title }) => title)].filter(isAlike)
  return alike.length > 1 ? `${video.scene} · ${video.title}` : video.title
}

/** The projects that go out on each day: first those that have the day alone, then by the moment, then by name. */
export function byDay<Planned extends Row>(rows: readonly Planned[], timeZone?: string): Map<string, Planned[]> {
  const days = new Map<string, Planned[]>()
  for (const row of rows) {
    const day = planDay(row.plan?.publishAt, timeZone)
    if (day) days.set(day, [...(days.get(day) ?? []), row])
  }
  for (const planned of days.values()) planned.sort((a, b) => momentOf(a) - momentOf(b) || byName(a.name, b.name))
  return days
}

const momentOf = ({ plan }: Row) => (plan!.publishAt!.length > 10 ? Date.parse(plan!.publishAt!) : 0)

/** A publish date on another day, where this clock shows the same time, also across a change to summer time. */
export function movedTo(publishAt: string | undefined, day: string): string {
  const moved = moveToDay(publishAt, day)
  const time = planTime(publishAt)
  // In the hour that the clock shows twice, it stays where it is.
  if (!time || (planDay(moved) === day && planTime(moved) === time)) return moved
  const at = localAt(day, time) + (Date.parse(moved) % MINUTE_MS)
  if (at === Date.parse(moved)) return moved
  const [offset] = OFFSET.exec(moved)!
  const isByThisClock = publishAt!.startsWith(`${planDay(publishAt)}T${time}`)
  return isByThisClock ? writtenAt(at, OFFSET.exec(localIso(at))![0]) : writtenAt(at, offset)
}

const MINUTE_MS = 60_000
const OFFSET = /(?:Z|[+-]\d\d:\d\d)$/

/** A moment as a clock shows it that is so far from UTC. */
function writtenAt(moment: number, offset: string): string {
  const fromUtc = Date.parse("1970-01-01T00:00:00Z") - Date.parse(`1970-01-01T00:00:00${offset}`)
  return new Date(moment + fromUtc).toISOString().slice(0, 19) + offset
}

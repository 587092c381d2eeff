import type { Plan } from "../../../shared/plan/plan"
import { isOut, localIso, publishInstant, type ScheduledRecord } from "../../../shared/publish/schedule"

// A project can have several videos, one for each scene: a long one, and a Short beside it. Each has a date of its own,
// and the project's date is that of its first video.

/**
 * By scene, the moment at which its video is to go out, in the order in which they were first said. One that is out has
 * none any more.
 */
export type VideoDates = Readonly<Record<string, string>>

/** The scene whose video goes out at the project's own date, wherever that is moved to. */
export const firstOf = (dates: VideoDates): string | undefined => Object.keys(dates)[0]

/** A project's plan as it holds for the video of one scene; `dates` are those of now. */
export function planFor(
  scene: string,
  plan: Plan,
  dates: VideoDates,
  records: readonly Pick<ScheduledRecord, "sceneId" | "privacy" | "status" | "isOfOriginal">[] = [],
): Plan {
  const own = dates[scene]
  if (plan.stage !== "published") return own ? { ...plan, publishAt: own } : plan
  if (own) return { publishAt: own }
  // What is out may be the other video.
  const out = records.filter(isOut)
  const isOther = out.length > 0 && out.every(({ sceneId = scene }) => sceneId !== scene)
  return isOther ? {} : plan
}

/** The dates with the project's own in the place of the first one's: people move that in many places. */
export function datesNow(plan: Plan, dates: VideoDates, time: string): VideoDates {
  const first = firstOf(dates)
  if (first === undefined || plan.stage === "published") return dates
  const at = publishInstant(plan.publishAt, time)
  if (at === Date.parse(dates[first]!)) return dates
  return at === undefined ? without(dates, first) : { ...dates, [first]: localIso(at) }
}

export function without(dates: VideoDates, scene: string): VideoDates {
  const { [scene]: _, ...others } = dates
  return others
}

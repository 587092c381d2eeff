import { type Plan, STAGE_LABELS } from "../../../../shared/plan/plan"
import { planDay, planTime } from "../../../../shared/plan/publish-date"
import { dayLabel } from "./days"

/** Its day has passed and it isn't out. */
export function overdue(plan: Plan | undefined, today: string, timeZone?: string): boolean {
  const day = planDay(plan?.publishAt, timeZone)
  return day !== undefined && day < today && plan?.stage !== "published"
}

/** What a video's date is to become, which YouTube hasn't confirmed; nothing where it has. */
export function movingWords(movesTo: string | null | undefined, today: string, locale: string): string | undefined {
  if (movesTo === undefined) return undefined
  const day = planDay(movesTo ?? undefined)
  const wanted = day ? [dayLabel(day, today, locale), planTime(movesTo!)].filter(Boolean).join(", ") : "no date"
  return `planned for ${wanted}, not yet on YouTube`
}

/** A plan in words, for who can't see it. */
export function planSpeech(plan: Plan | undefined, today: string, locale = "en-US", timeZone?: string): string {
  const day = planDay(plan?.publishAt, timeZone)
  const time = planTime(plan?.publishAt, timeZone)
  const verb = overdue(plan, today, timeZone) ? "overdue" : "publishes"
  return [
    plan?.stage && STAGE_LABELS[plan.stage],
    day && `${verb} ${dayLabel(day, today, locale)}`,
    time,
    plan?.labels && `labels ${plan.labels.join(", ")}`,
  ]
    .filter(Boolean)
    .join(", ")
}

import { daysBetween } from "../../../../shared/plan/publish-date"
import { shortDuration } from "../../elements/media-facts"
import { aspectOf, rateLabel, sizeLabel } from "../new-project/formats"
import { dayOf } from "../plan/days"
import type { ProjectRow } from "../projects"

/** What the editor last saw of a project: "1920 × 1080", "16:9", "30 fps", "0:16". */
export function rowFacts({ summary }: Pick<ProjectRow, "summary">): string[] {
  if (!summary) return []
  const { width, height, fps, duration } = summary
  return [
    sizeLabel({ w: width, h: height }),
    aspectOf(width, height),
    fps ? rateLabel(fps) : "",
    shortDuration(duration),
  ].filter(Boolean)
}

/** `openedAt` and `now` are moments in milliseconds; the locale is the viewer's unless one is given. */
export function openedLabel(openedAt: number | undefined, now: number, locale?: string): string {
  if (!openedAt) return "Never opened"
  const opened = new Date(openedAt)
  const days = daysBetween(dayOf(opened), dayOf(new Date(now)))
  if (days !== 0 && days !== 1) {
    return `Opened ${opened.toLocaleDateString(locale, { day: "numeric", month: "short", year: "numeric" })}`
  }
  const time = opened.toLocaleTimeString(locale, { hour: "numeric", minute: "2-digit" })
  return `Opened ${days === 0 ? "today" : "yesterday"}, ${time}`
}

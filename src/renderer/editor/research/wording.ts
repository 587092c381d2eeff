import { counted } from "../../../shared/numbers"
import { evidenceMetrics } from "../../../shared/research/evidence"
import { type Method, SOURCE_SWITCHES } from "../../../shared/research/method"
import {
  EVIDENCE_SOURCES,
  type Evidence,
  type EvidenceSource,
  SOURCE_LABELS,
  type Topic,
} from "../../../shared/research/run"
import type { IconName } from "../ui/icon"

// What the page says of runs, topics and their sources.

export const SOURCE_ICONS: Record<EvidenceSource, IconName> = {
  youtube: "youtube",
  reddit: "reddit",
  x: "xmark",
  hn: "hackernews",
  web: "globe",
}

const DAY_MS = 86_400_000

export const sourceLabel = (source: EvidenceSource): string => SOURCE_LABELS[source] ?? source

export const formatLabel = ({ format, length }: Pick<Topic, "format" | "length">): string =>
  `${format === "short" ? "Short" : "Long"} · ${length}`

/** The other format, where a sentence goes on with it. */
export function altWords({ kind, length }: NonNullable<Topic["altFormat"]>): string {
  return `${kind === "short" ? "a Short" : "a long video"}${length ? ` (${length})` : ""}`
}

/** How long a run took. */
export function took(ms: number): string {
  const seconds = Math.round(ms / 1000)
  return seconds < 60 ? `${seconds} s` : `${Math.round(seconds / 60)} min`
}

/** When a run began. */
export function runDate(moment: number, now = Date.now(), locale?: string): string {
  const [then, today] = [new Date(moment), new Date(now)]
  // "09:17", and "9:17 PM" as everywhere else.
  const { hour12 } = new Intl.DateTimeFormat(locale, { hour: "numeric" }).resolvedOptions()
  const time = then.toLocaleTimeString(locale, { hour: hour12 ? "numeric" : "2-digit", minute: "2-digit" })
  // A day on which the clocks change has 23 or 25 hours.
  const days = Math.round((new Date(now).setHours(0, 0, 0, 0) - new Date(moment).setHours(0, 0, 0, 0)) / DAY_MS)
  if (days === 0) return `Today, ${time}`
  if (days === 1) return `Yesterday, ${time}`
  return `${shortDay(then, then.getFullYear() !== today.getFullYear(), locale)}, ${time}`
}

/** The day of a source; a text that is no date stays as it is. */
export function evidenceDate(date: string | null | undefined, locale?: string): string {
  const moment = new Date(date ?? "")
  if (!date || Number.isNaN(moment.getTime())) return date ?? ""
  // A plain day is the same everywhere.
  const isDay = /^\d{4}-\d{2}-\d{2}$/.test(date)
  const year = isDay ? moment.getUTCFullYear() : moment.getFullYear()
  return shortDay(moment, year !== new Date().getFullYear(), locale, isDay ? "UTC" : undefined)
}

function shortDay(date: Date, hasYear: boolean, locale?: string, timeZone?: string): string {
  const year = hasYear ? ({ year: "numeric" } as const) : {}
  return date.toLocaleDateString(locale, { day: "numeric", month: "short", ...year, timeZone })
}

export function evidenceFacts(evidence: Evidence, locale?: string): string[] {
  return [...evidenceMetrics(evidence), evidenceDate(evidence.date, locale), evidence.note ?? ""].filter(Boolean)
}

/** The kinds of sources behind a topic, and how many there are of each. */
export function sourceCounts({ evidence }: Pick<Topic, "evidence">): { source: EvidenceSource; count: number }[] {
  return EVIDENCE_SOURCES.map((source) => ({
    source,
    count: evidence.filter((row) => row.source === source).length,
  })).filter(({ count }) => count > 0)
}

export function scoreTone(score: number): "high" | "mid" | "low" {
  if (score >= 8) return "high"
  return score >= 5 ? "mid" : "low"
}

/** What is read out of a research method, in one line. */
export function methodLine({ sources, windowDays, topicCount }: Method): string {
  const on = SOURCE_SWITCHES.filter((source) => sources[source]).map((source) => SOURCE_LABELS[source])
  return [on.join(", ") || "No sources on", `last ${span(windowDays)}`, `${topicCount} topics`].join(" · ")
}

function span(days: number): string {
  if (days % 30 === 0) return counted(days / 30, "month")
  return days % 7 === 0 ? counted(days / 7, "week") : counted(days, "day")
}

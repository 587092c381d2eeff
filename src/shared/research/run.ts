// What a research chat's agent hands in: a set of video topics, each with the sources behind it. The workspace keeps each
// set as a file, so fields that are added later stay optional.

import type { Method } from "./method"

export const EVIDENCE_SOURCES = ["youtube", "reddit", "x", "hn", "web"] as const
export type EvidenceSource = (typeof EVIDENCE_SOURCES)[number]

export const SOURCE_LABELS: Record<EvidenceSource, string> = {
  youtube: "YouTube",
  reddit: "Reddit",
  x: "X",
  hn: "Hacker News",
  web: "Web",
}

export type TopicFormat = "short" | "long"

export interface Evidence {
  source: EvidenceSource
  url: string
  title: string
  views?: number | null
  upvotes?: number | null
  comments?: number | null
  /** Its views over the median of that channel's latest uploads. */
  outlier?: number | null
  /** A day or a moment, as the source tells it. */
  date?: string | null
  note?: string | null
}

export interface Topic {
  /** Stays the same within its run. */
  id: string
  title: string
  /** The first line that is said or shown. */
  hook: string
  angle: string
  format: TopicFormat
  /** In words, such as "8-10 min". */
  length: string
  formatReason: string | null
  /** The other format, where the topic works there too. */
  altFormat: { kind: TopicFormat; length: string; note: string } | null
  why: string
  demand: string
  competition: string
  /** 1 to 10. */
  score: number
  scoreReason: string
  timeliness: string | null
  evidence: Evidence[]
  /** What the person did with it. */
  state?: "saved" | "dismissed" | "started"
  /** The project that was made from it. */
  projectId?: string
}

export interface ResearchRun {
  version: 1
  workspace: { id: string; name: string }
  chatId?: string
  /** When the chat's turn began, in milliseconds since the Unix epoch, as all times here. */
  startedAt: number
  finishedAt: number
  durationMs: number
  status: "done" | "failed" | "canceled"
  error?: string
  harness: string
  /** The agent program's name for people. */
  label: string
  /** The research method as it was then. */
  methodology: { text: string; method: Method }
  summary?: string
  /** Whom the agent took the creator for, where the workspace said little. */
  identityNote?: string
  topics: Topic[]
  id: string
}

/** A run as a list of them shows it. */
export interface RunSummary {
  id: string
  startedAt: number
  durationMs: number
  status: ResearchRun["status"]
  /** Without the dismissed ones. */
  topics: number
  label: string
  chatId?: string
  error?: string
}

export function summarize({
  id,
  startedAt,
  durationMs,
  status,
  topics,
  label,
  chatId,
  error,
}: ResearchRun): RunSummary {
  return {
    ...{ id, startedAt, durationMs, status },
    topics: topics.filter(({ state }) => state !== "dismissed").length,
    label,
    ...(chatId && { chatId }),
    ...(error && { error }),
  }
}

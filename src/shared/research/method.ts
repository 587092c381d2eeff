/** What can be switched off in a workspace's research method. */
export const SOURCE_SWITCHES = ["youtube", "reddit", "hn", "x", "web"] as const
export type SourceSwitch = (typeof SOURCE_SWITCHES)[number]

/** What the app reads out of a workspace's `research.md`. */
export interface Method {
  sources: Record<SourceSwitch, boolean>
  /** Without "r/". */
  subreddits: string[]
  /** YouTube channels, by link or handle. */
  competitors: string[]
  keywords: string[]
  /** How far back to look. */
  windowDays: number
  /** The mix of formats in the person's words; may be empty. */
  formats: string
  /** How many topics to hand in. */
  topicCount: number
}

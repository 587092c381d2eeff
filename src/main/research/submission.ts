/*
 * Defines what an agent may submit as research, checks it and shapes it for storage.
 * `checkSubmission` first holds the input against the schema, then leaves out topics whose titles
 * are already taken, and fails if none remain. Its failures are returned as messages for the
 * agent, not thrown. `storedTopics` then takes an accepted submission and gives the topics their
 * ids and plain nulls.
 */
import { z } from "zod"
import { EVIDENCE_SOURCES, type Evidence, type Topic } from "../../shared/research/run"
import { MAX_TOPICS } from "./method/parse-method"

// What an agent hands in, and what becomes of it: refused with each problem named by its place, so that the agent can mend
// it at once, or kept without what the person doesn't want to see again.

const text = (max: number) => z.string().trim().min(1).max(max)
/**
 * Has no minimum, so a text of blanks passes as "". `storedTopics` later makes null of it in a
 * topic's own fields.
 */
const optionalText = (max: number) => z.string().trim().max(max).nullish()
/**
 * Fractions are allowed because `outlier` uses this too, with values such as 4.2.
 */
const count = z.number().min(0).nullish()
const format = z.enum(["short", "long"])

const isWebLink = (url: string) => /^https?:\/\//i.test(url) && URL.canParse(url)

const evidence = z.object({
  source: z.enum(EVIDENCE_SOURCES),
  url: z.string().trim().refine(isWebLink, "must be an http(s) link"),
  title: text(300),
  views: count,
  upvotes: count,
  comments: count,
  outlier: count,
  date: optionalText(40),
  note: optionalText(200),
})

const topic = z.object({
  title: text(140),
  hook: text(300),
  angle: text(800),
  format,
  length: text(40),
  formatReason: optionalText(240).describe("Why the recommended format and length suit this topic, in a line."),
  altFormat: z
    .object({ kind: format, length: text(40), note: text(240) })
    .nullish()
    .describe("The other format, when the topic also works there: its kind, length and what changes."),
  why: text(1500),
  demand: text(800),
  competition: text(800),
  score: z.number().int().min(1).max(10),
  scoreReason: text(240),
  timeliness: optionalText(240),
  evidence: z
    .array(evidence)
    .min(1)
    .max(12)
    .describe("The sources behind the topic: links you saw in results, with what you measured."),
})

export const SUBMISSION = z.object({
  summary: text(1200).describe("What the research found overall, in one to three sentences."),
  identityNote: optionalText(800).describe(
    "Only when workspace.md was thin: the identity you inferred, and from what.",
  ),
  topics: z.array(topic).min(1).max(MAX_TOPICS).describe("The topics, best first."),
})

export type Submission = z.output<typeof SUBMISSION>

interface Avoided {
  /** Titles that the person dismissed. */
  dismissed?: readonly string[]
  /** Names of projects. */
  projects?: readonly string[]
}

type Checked =
  | {
      ok: true
      /** With the topics that are new. */
      submission: Submission
      /** A line for each that was left out. */
      dropped: string[]
    }
  | { ok: false; message: string }

export function checkSubmission(given: unknown, { dismissed = [], projects = [] }: Avoided = {}): Checked {
  const { data, error } = SUBMISSION.safeParse(given)
  if (!data) {
    const what =
      "The submission does not match research_submit's schema, so nothing was saved. Fix these and call research_submit again with every topic:"
    return { ok: false, message: `${what}\n${describeIssues(error)}` }
  }
  // Keyed by the compared form of the title, with the reason as value. Where a dismissed title and
  // a project share a key, the later entry wins and the project's reason is given.
  const taken = new Map<string, string>([
    ...dismissed.map((title) => [topicKey(title), "the user dismissed it"] as const),
    ...projects.map((name) => [topicKey(name), "the workspace already has a project of that name"] as const),
  ])
  const dropped: string[] = []
  // The filter also fills `taken` as it goes, so of two alike topics in one submission the first
  // stays. As topics come best first, that is the better one.
  const topics = data.topics.filter(({ title }) => {
    const key = topicKey(title)
    const why = taken.get(key)
    if (why) dropped.push(`"${title}" (${why})`)
    else taken.set(key, "it repeats another topic")
    return !why
  })
  // Losing some topics is still a success, with the losses told in `dropped`. Only when none is
  // left does the agent have to start over.
  if (topics.length > 0) return { ok: true, submission: { ...data, topics }, dropped }
  const repeats = dropped.join("; ")
  return { ok: false, message: `Every topic repeated something to avoid: ${repeats}. Submit new topics instead.` }
}

/** A title as topics are compared: case, signs and blanks make none new. */
function topicKey(title: string): string {
  // "Claude Code: 5 Tips!" and "claude code 5 tips" both become "claude code 5 tips". Letters and
  // digits of every script are kept, so titles in other alphabets don't shrink to nothing.
  return title
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[^\p{L}\p{N}]+/gu, " ")
    .trim()
}

const MAX_ISSUES = 12

function describeIssues({ issues }: z.ZodError): string {
  // With 15 issues, 12 are listed and the last line says "…and 3 more.", which keeps the message
  // short for a badly formed submission.
  const lines = issues.slice(0, MAX_ISSUES).map(({ path, message }) => `${placeOf(path)}: ${message}`)
  const more = issues.length - lines.length
  return [...lines, ...(more > 0 ? [`…and ${more} more.`] : [])].join("\n")
}

function placeOf(path: readonly PropertyKey[]): string {
  // The path topics, 0, evidence, 2, url becomes "topics[0].evidence[2].url". An empty path means
  // that the whole value is wrong, and gets words instead.
  const place = path.map((step) => (typeof step === "number" ? `[${step}]` : `.${String(step)}`)).join("")
  return place.replace(/^\./, "") || "the submission"
}

/**
 * Ids follow the position after the filter, so they run from t1 without gaps. Evidence loses its
 * null and undefined fields, but a measured 0 is kept.
 */
export function storedTopics({ topics }: Submission): Topic[] {
  return topics.map(({ formatReason, altFormat, timeliness, evidence, ...topic }, index) => ({
    id: `t${index + 1}`,
    ...topic,
    formatReason: formatReason || null,
    // The same format again says nothing.
    altFormat: altFormat && altFormat.kind !== topic.format ? altFormat : null,
    timeliness: timeliness || null,
    evidence: evidence.map(
      (item) => Object.fromEntries(Object.entries(item).filter(([, value]) => value != null)) as unknown as Evidence,
    ),
  }))
}

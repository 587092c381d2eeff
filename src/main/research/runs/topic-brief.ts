/*
 * Turns a topic into the Markdown text of a project's brief. topicBrief first collects a list of
 * facts, leaving out those that the topic lacks, and sets it above fixed sections; madeAs and
 * evidenceLine word single lines for it. All of it works on the arguments alone and writes no
 * file.
 */
import { STAGE_LABELS } from "../../../shared/plan/plan"
import { evidenceMetrics } from "../../../shared/research/evidence"
import { type Evidence, SOURCE_LABELS, type Topic, type TopicFormat } from "../../../shared/research/run"

const FORMATS: Record<TopicFormat, string> = { short: "Short", long: "Long video" }

interface Made {
  /** The workspace's name. */
  workspace: string
  /** Today, as YYYY-MM-DD. */
  date: string
  /** The format that the project was made in; null for a square frame. */
  made: TopicFormat | null
}

/** The `brief.md` of a project that begins with a topic. */
export function topicBrief(topic: Topic, { workspace, date, made }: Made): string {
  const { format, altFormat, formatReason, timeliness } = topic
  // Optional facts are spread in as a list of one or none, so a missing one leaves no empty
  // bullet.
  const facts = [
    ...(made && made !== format ? [`Made as: ${madeAs(topic, made)}`] : []),
    `Format: ${FORMATS[format]}, ${topic.length}${formatReason ? `. ${formatReason}` : ""}`,
    ...(altFormat ? [`Also works as: ${FORMATS[altFormat.kind]}, ${altFormat.length}. ${altFormat.note}`] : []),
    `Score: ${topic.score}/10. ${topic.scoreReason}`,
    ...(timeliness ? [`Timely: ${timeliness}`] : []),
  ]
  return `# ${topic.title}

From Pelmor topic research for ${workspace}, ${date}. Stage: ${STAGE_LABELS.researched}.

${facts.map((fact) => `- ${fact}`).join("\n")}

## Hook

${topic.hook}

## Angle

${topic.angle}

## Why it fits ${workspace}

${topic.why}

## Demand and competition

Demand: ${topic.demand}

Competition: ${topic.competition}

## Evidence

${topic.evidence.map(evidenceLine).join("\n")}
`
}

function madeAs({ format, altFormat }: Topic, made: TopicFormat): string {
  // Length and note belong to the alternative format, so they are added only when that is the one
  // made.
  const how = altFormat?.kind === made ? `, ${altFormat.length}. ${altFormat.note}` : ""
  return `${FORMATS[made]}${how} (the user picked this over the recommended ${FORMATS[format]}; make this one)`
}

function evidenceLine(evidence: Evidence): string {
  const { source, title, url, date, note } = evidence
  // Missing or empty parts drop out, and with none left the parentheses go too.
  const facts = [...evidenceMetrics(evidence), date?.slice(0, 10), note].filter(Boolean).join(", ")
  const label = SOURCE_LABELS[source] ?? source
  // Square brackets in a title could end the Markdown link text early, so they are removed.
  return `- ${label}: [${title.replace(/[[\]]/g, "")}](${url})${facts && ` (${facts})`}`
}

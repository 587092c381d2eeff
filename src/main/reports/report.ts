import { readdir, readFile, stat } from "node:fs/promises"
import { homedir, userInfo } from "node:os"
import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import { REPORT_AREAS } from "../../shared/reports/areas"
import { ifUnreadable } from "../files/if-missing"
import { writeFileAtomic } from "../files/writing/write-file"
import { appLogTail } from "./app-log"
import { knownNames } from "./known-names"
import { type RedactContext, redact } from "./redact"

// A problem report: what a person says, with what a developer needs to know of their machine. Nothing here sends it.

const LOG_LINES = 400
const AGENT_REPORTS = 10
/** Mail programs on Windows stop near 2000. */
const MAIL_LINK_LENGTH = 1800
const MAIL_TEXT_KEPT = 200
const CUT_SHORT = "\n\n(cut short: the full text is in the attached report)"

/** What a page sends; only texts count. */
export interface ReportInput {
  /** What happened. */
  actual?: string
  steps?: string
  expected?: string
  /** What happened, as it was called before. */
  description?: string
  /** One of `REPORT_AREAS`. */
  area?: string
  /** Where the editor was: names of pages and panels, never of projects. */
  where?: [name: string, value: string][]
  includeDiagnostics: boolean
}

export interface ReportSources {
  /** The folder of all projects. */
  workspace: string
  /** Every folder whose name may say whose it is. */
  projectDirs: readonly string[]
  /** What projects and workspaces are called. */
  names: readonly string[]
  /** Asked only when the report tells of the machine. */
  system: () => Promise<[name: string, value: string][]>
  /** Where reports are mailed to. */
  address: string
}

export interface Report {
  text: string
  /** The short part, for a mail's body. */
  summary: string
  /** Opens a mail program with the mail written. */
  mailUrl: string
}

export async function buildReport(input: ReportInput, sources: ReportSources): Promise<Report> {
  const { workspace, system, address } = sources
  const context = reportContext([workspace, ...sources.projectDirs])
  const headline = reportHeadline(input)
  const own = reportSections(input)
  const sections = own.length > 0 ? own : [["What happened", headline] as const]
  const rows = input.includeDiagnostics ? await system() : []
  const machine = input.includeDiagnostics ? await machineLines(rows, sources, context) : []

  const text = [
    ...["# Pelmor problem report", "", `Made ${new Date().toISOString()}`],
    ...sections.flatMap(([title, body]) => ["", `## ${title}`, "", body]),
    ...machine,
  ]
  const short = sections.map(([title, body]) => `${title}:\n\n${body}`)
  if (input.includeDiagnostics) {
    const system = rows.map(([name, value]) => `${name}: ${value}`)
    short.push(["System:", "", ...system, "", "The full report is attached."].join("\n"))
  }
  const summary = redact(short.join("\n\n"), context)
  // A path that is cut no longer shows whose it is.
  const subject = `Pelmor problem: ${cut(redact(headline, context), 80)}`
  return { text: `${redact(text.join("\n"), context)}\n`, summary, mailUrl: mailUrl(address, subject, summary) }
}

/** What the person says, in reading order. */
export function reportSections(input: ReportInput): [title: string, body: string][] {
  const where = Array.isArray(input.where) ? input.where.filter(isPair) : []
  const area = REPORT_AREAS.find((area) => area === input.area)
  const places = [
    ...(area ? [`- Part of Pelmor: ${area}`] : []),
    ...where.map(([name, value]) => `- ${cut(name, 40)}: ${cut(value, 120)}`),
  ]
  const sections: [string, string][] = [
    ["What happened", said(input.actual) || said(input.description)],
    ["Steps to reproduce", said(input.steps)],
    ["What was expected", said(input.expected)],
    ["Where", places.join("\n")],
  ]
  return sections.filter(([, body]) => body)
}

/** The line that a report is known by. */
export function reportHeadline({ actual, description, steps, expected }: ReportInput): string {
  const first = [actual, description, steps, expected].map(said).find(Boolean) ?? "(no description)"
  return first.replace(/\s*\n.*/s, "")
}

/** Writes the report into the folder, and gives its path. */
export async function saveReport(folder: string, { text }: Pick<Report, "text">): Promise<string> {
  const stamp = new Date().toISOString().replace(/[:.]/g, "-").slice(0, 19)
  const path = join(folder, `pelmor-report-${stamp}.md`)
  await writeFileAtomic(path, text)
  return path
}

/** What of a text says whose machine this is. */
export function reportContext(folders: readonly string[], names?: readonly string[]): RedactContext {
  return { home: homedir(), username: loginName(), folders, names }
}

/** For a text that the person doesn't write: it may name whatever lies in their folders. */
export async function withKnownNames(context: RedactContext, text: string): Promise<RedactContext> {
  const { folders = [], names = [] } = context
  return { ...context, names: [...names, ...(await knownNames(folders, text))] }
}

function loginName(): string | undefined {
  try {
    return userInfo().username
  } catch {
    return undefined
  }
}

async function machineLines(
  rows: readonly [string, string][],
  { workspace, names }: ReportSources,
  context: RedactContext,
): Promise<string[]> {
  // What the app and agents note by themselves names films and what is in them; a person says what they want to.
  const [tail, filed] = [appLogTail(LOG_LINES), await agentReports(join(workspace, ".pelmor", "feedback"))]
  const known = await withKnownNames({ ...context, names }, [tail, ...filed].join("\n"))
  const log = redact(tail, { ...known, strictPaths: true })
  const reports = filed.map((report) => redact(report, known))
  return [
    ...["", "## System", "", ...rows.map(([name, value]) => `- ${name}: ${value}`)],
    ...(reports.length > 0 ? ["", "## Reports agents filed", "", ...reports] : []),
    ...["", `## Recent log (last ${LOG_LINES} lines)`, "", "````text", log, "````"],
  ]
}

/** What agents noted down as a fault of the app, newest first. */
async function agentReports(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(ifUnreadable([]))
  const files = await Promise.all(
    names.filter((name) => name.endsWith(".json")).map((name) => readAgentReport(join(folder, name))),
  )
  return files
    .filter((file) => file !== undefined)
    .sort((a, b) => b.changedMs - a.changedMs)
    .slice(0, AGENT_REPORTS)
    .map(({ entry }) => entry)
}

async function readAgentReport(path: string): Promise<{ changedMs: number; entry: string } | undefined> {
  try {
    const [{ mtimeMs }, text] = await Promise.all([stat(path), readFile(path, "utf8")])
    const filed: unknown = JSON.parse(text)
    return isRecord(filed) ? { changedMs: mtimeMs, entry: agentReport(filed) } : undefined
  } catch (error) {
    return ifUnreadable(undefined)(error)
  }
}

function agentReport({ title, category, initiatedBy, at, version, quote, details }: Record<string, unknown>): string {
  const by = initiatedBy === "user" ? "filed by the user" : "filed by an agent"
  const more = [quote && `  Said: ${quote}`, details && `  ${details}`].filter(Boolean).join("\n")
  const facts = `- **${title}** (${category}, ${by}, ${at}, Pelmor ${version})`
  return more ? `${facts}\n${more.replace(/\n(?! {2})/g, "\n  ")}` : facts
}

function mailUrl(address: string, subject: string, summary: string): string {
  const link = (body: string) => `mailto:${address}?subject=${encoded(subject)}&body=${encoded(body)}`
  let kept = summary
  let url = link(kept)
  while (url.length > MAIL_LINK_LENGTH && kept.length > MAIL_TEXT_KEPT) {
    kept = cut(kept, Math.floor(kept.length * 0.8))
    url = link(kept + CUT_SHORT)
  }
  return url
}

/** A text may come with half a character, which can't be encoded. */
const encoded = (text: string) => encodeURIComponent(text.toWellFormed())

/** Cuts at whole characters. */
const cut = (text: string, length: number) => text.slice(0, length).replace(/[\uD800-\uDBFF]$/, "")

const said = (text: unknown) => (typeof text === "string" ? text.trim() : "")

function isPair(value: unknown): value is [string, string] {
  return Array.isArray(value) && value.length === 2 && value.every((part) => typeof part === "string")
}

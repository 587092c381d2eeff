import { runInNewContext } from "node:vm"
import { invalidInput } from "../../shared/failure"
import { appendToLogFile, logFileTail } from "./log-file"

// One log for the whole app. The newest lines stay in memory for agents and reports; all of them go to the log file.

const LEVELS = ["debug", "info", "warn", "error"] as const
const LIMIT = 2000
const MESSAGE_LIMIT = 4000
const GREP_MS = 200

export type LogLevel = (typeof LEVELS)[number]
export type LogSource = "main" | "editor" | "worker" | "agent"

interface LogEntry {
  /** Milliseconds since the Unix epoch. */
  time: number
  level: LogLevel
  source: LogSource
  message: string
}

export interface LogFilter {
  /** The lowest level; a name that is none of the levels lets all pass. */
  level?: string
  source?: string
  /** Only later entries than this time, in milliseconds. */
  since?: number
  contains?: string
  /** A regular expression; like `contains` it ignores case. */
  grep?: string
  /** How many of the last matching entries to give; `limit` is another name for it. */
  tail?: number
  limit?: number
}

interface LogRecord {
  ts: number
  time: string
  level: LogLevel
  source: LogSource
  message: string
}

const entries: LogEntry[] = []

/** Notes one message; it begins with its area in brackets, as in "[export] ...". */
export function log(level: LogLevel, message: string, source: LogSource = "main"): void {
  const time = Date.now()
  entries.push({ time, level, source, message: message.slice(0, MESSAGE_LIMIT) })
  if (entries.length > LIMIT) entries.shift()
  appendToLogFile(line({ time, level, source, message: message.replace(/\r?\n/g, "\n    ") }))
  if (source === "main") echo(level, message)
}

/** The last entries that pass the filter, oldest first. */
export function readLogs(filter: LogFilter = {}): LogRecord[] {
  const { source, since = 0, contains = "", tail = filter.limit ?? 100 } = filter
  const lowest = rank(filter.level === "warning" ? "warn" : filter.level)
  const text = contains.toLowerCase()
  const isFound = filter.grep ? finder(filter.grep) : () => true
  const matching = entries.filter(
    (entry, index) =>
      rank(entry.level) >= lowest &&
      (!source || entry.source === source) &&
      entry.time > since &&
      entry.message.toLowerCase().includes(text) &&
      isFound(index),
  )
  return last(matching, tail).map(({ time, level, source, message }) => ({
    ts: time,
    time: new Date(time).toISOString(),
    level,
    source,
    message,
  }))
}

/** The last lines of the log file, or of what is in memory when there is no file. */
export function readLogTail(count: number): string {
  const lines = logFileTail(count) ?? entries.map(line)
  return last(lines, count).join("\n")
}

function line({ time, level, source, message }: LogEntry): string {
  return `${new Date(time).toISOString()} ${level.padEnd(5)} ${source.padEnd(6)} ${message}`
}

function echo(level: LogLevel, message: string): void {
  if (level === "error") console.error(message)
  else if (level === "warn") console.warn(message)
  else console.log(message)
}

function rank(level: string | undefined): number {
  return (LEVELS as readonly (string | undefined)[]).indexOf(level)
}

/** Tells of each entry whether it matches. Some expressions take for ever on a line, so all of them have a limit. */
function finder(source: string): (index: number) => boolean {
  const texts = entries.map(({ message }) => message)
  try {
    const pattern = new RegExp(source, "i")
    const found = runInNewContext("texts.map((text) => pattern.test(text))", { pattern, texts }, { timeout: GREP_MS })
    return (index) => found[index]
  } catch (error) {
    if (error instanceof SyntaxError) throw invalidInput("grep is not a valid regular expression")
    throw invalidInput("grep takes far too long to match. Use a simpler expression, or contains.")
  }
}

function last<T>(list: T[], count: number): T[] {
  return list.slice(Math.max(0, list.length - count))
}

import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { logDir } from "./log-file"

// A file beside the log names the live run. A run that quits removes it, so the next start knows of one that did not.

const RUN_FILE = "running.json"
const LINES_SHOWN = 5

export interface Run {
  pid: number
  version: string
  /** ISO time. */
  startedAt: string
}

/** Notes this run and gives the one before it, if that never quit. */
export function markRunning(run: Run): Run | undefined {
  const folder = logDir()
  if (!folder) return undefined
  const marker = join(folder, RUN_FILE)
  const earlier = readRun(marker)
  try {
    writeFileSync(`${marker}.tmp`, JSON.stringify(run))
    renameSync(`${marker}.tmp`, marker)
  } catch {}
  return earlier
}

export function markQuit(): void {
  const folder = logDir()
  if (!folder) return
  try {
    rmSync(join(folder, RUN_FILE), { force: true })
  } catch {}
}

/** Tells of a run that never quit, with the last entries from the log's tail as it was at this start. */
export function unfinishedRunLine({ version, pid, startedAt }: Run, tail: string): string {
  const lines = tail
    .split("\n")
    .filter((line) => /^\d{4}-\d\d-\d\dT/.test(line))
    .slice(-LINES_SHOWN)
    .map((line) => `  ${line.slice(0, 400)}`)
  return (
    `[app] the last run (${version}, pid ${pid}, started ${startedAt}) ended without quitting: it crashed, or the ` +
    `system stopped it, for example when memory ran out. Its last log lines:\n${lines.join("\n") || "  (none)"}`
  )
}

function readRun(marker: string): Run | undefined {
  try {
    const { pid, version = "?", startedAt } = JSON.parse(readFileSync(marker, "utf8"))
    if (typeof pid === "number" && typeof startedAt === "string") return { pid, version: String(version), startedAt }
  } catch {}
  return undefined
}

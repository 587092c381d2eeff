import { appendFileSync, closeSync, fstatSync, mkdirSync, openSync, readFileSync, renameSync, rmSync } from "node:fs"
import { join } from "node:path"

// The log file outlives the run. Each line is on its way to the disk before the next statement runs: what a run said
// last before it crashed is what the next start needs to know.

const MAX_BYTES = 5 * 1024 * 1024
/** How many older files are kept beside the current one. */
const KEEP = 3

let file: { folder: string; descriptor: number; size: number } | undefined

/** Starts to append to the folder's `pelmor.log`; where that fails, the log stays in memory only. */
export function startLogFile(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true })
    file = open(folder)
  } catch (error) {
    console.error(`[logs] could not write logs to ${folder}: ${(error as Error).message}`)
    return
  }
  if (file.size >= MAX_BYTES) rotate(file)
}

export function stopLogFile(): void {
  const stopped = file
  file = undefined
  if (stopped) attempt(() => closeSync(stopped.descriptor))
}

/** The folder of the log files, or none while the log is in memory only. */
export function logDir(): string | undefined {
  return file?.folder
}

export function appendToLogFile(line: string): void {
  if (!file) return
  const bytes = Buffer.from(`${line}\n`)
  try {
    appendFileSync(file.descriptor, bytes)
  } catch (error) {
    stopLogFile()
    console.error(`[logs] log file failed: ${(error as Error).message}`)
    return
  }
  file.size += bytes.length
  if (file.size >= MAX_BYTES) rotate(file)
}

/** At least the last `count` lines, as far as the two newest files hold them; none without a log file. */
export function logFileTail(count: number): string[] | undefined {
  if (!file) return undefined
  const text = read(file.folder, 0)
  const lines = text.split("\n")
  return (lines.length > count ? lines : (read(file.folder, 1) + text).split("\n")).filter(Boolean)
}

function open(folder: string) {
  const descriptor = openSync(pathOf(folder, 0), "a")
  return { folder, descriptor, size: fstatSync(descriptor).size }
}

function rotate({ folder }: { folder: string }): void {
  stopLogFile()
  attempt(() => rmSync(pathOf(folder, KEEP), { force: true }))
  for (let age = KEEP; age > 0; age--) attempt(() => renameSync(pathOf(folder, age - 1), pathOf(folder, age)))
  try {
    // Counted from nothing even where the move failed, or every further line would try it again.
    file = { ...open(folder), size: 0 }
  } catch (error) {
    console.error(`[logs] could not rotate the log file: ${(error as Error).message}`)
  }
}

/** The current file has age 0, older ones count up. */
function pathOf(folder: string, age: number): string {
  return join(folder, age ? `pelmor.${age}.log` : "pelmor.log")
}

function read(folder: string, age: number): string {
  try {
    return readFileSync(pathOf(folder, age), "utf8")
  } catch {
    return ""
  }
}

/** A step whose failure must not keep the next ones, or the app, from going on. */
function attempt(step: () => void): void {
  try {
    step()
  } catch {}
}

import { readFile } from "node:fs/promises"
import { invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { ifUnusable } from "../if-missing"

/** Reads a file of the app's own: whatever is wrong with what it holds, the fallback serves. One that can't be read fails. */
export async function readJson<T>(path: string, fallback: T): Promise<T> {
  try {
    return parse(await readFile(path, "utf8"))
  } catch (error) {
    return ifUnusable(fallback)(error)
  }
}

/** Parses what a person may have edited: a slip of theirs is named, never replaced by the fallback. */
export function parseJsonStrict<T>(text: string, path: string, fallback: T): T {
  if (!text.trim()) return fallback
  try {
    return parse(text)
  } catch (error) {
    const { line, detail } = fault(text, (error as Error).message)
    const place = line ? ` at line ${line}` : ""
    throw invalidInput(
      `${path} has a syntax error${place} (${detail}); fix it and try again. Pelmor did not change it.`,
    )
  }
}

/** Some Windows programs begin a file with a byte order mark. */
function parse(text: string) {
  return JSON.parse(text.replace(/^\uFEFF/, ""))
}

/** What was parsed, if it has named fields. */
export function requireObject(value: unknown, path: string): Record<string, unknown> {
  if (isRecord(value)) return value
  throw invalidInput(`${path} must hold a JSON object; fix it and try again. Pelmor did not change it.`)
}

/** How the app writes JSON that people read. */
export function jsonText(value: object): string {
  return `${JSON.stringify(value, null, 2)}\n`
}

/** The parser names either the position where it stopped or a piece of the source around it, which is no help. */
function fault(text: string, message: string): { line?: number; detail: string } {
  const position = / at position (\d+)/.exec(message)?.[1]
  return {
    line: position ? text.slice(0, Number(position)).split("\n").length : undefined,
    detail: message
      .replace(/( in JSON)? at position \d+( \(line \d+ column \d+\))?$/, "")
      .replace(/, (\.\.\.)?".*"(\.\.\.)? is not valid JSON$/s, "")
      .replace(/\s+/g, " "),
  }
}

import { rm } from "node:fs/promises"
import { join, relative } from "node:path"
import { isRecord } from "../../shared/is-record"
import { log } from "../log/log"
import { readForWriting } from "./content"
import { readJson } from "./json"
import { insideRoot } from "./paths"
import { removeFile, replaceFile } from "./replace-file"
import { writeFileAtomic } from "./write-file"

// What moves from one file to another is in neither between the two writes. If the app is ended right there, the journal
// of the project tells its next start what was on the way.

/** One file of a change; null stands for no file. */
export interface FileChange {
  path: string
  before: string | null
  text: string | null
}

/** Makes a change of several files that `work` puts back itself if it fails. Their paths are absolute. */
export async function journaled<T>(
  project: string,
  changes: readonly FileChange[],
  work: () => Promise<T>,
): Promise<T> {
  if (changes.length < 2) return work()
  const held = changes.map((change) => ({ ...change, path: relative(project, change.path) }))
  await writeFileAtomic(journalOf(project), JSON.stringify(held))
  try {
    return await work()
  } finally {
    await rm(journalOf(project), { force: true })
  }
}

/**
 * Finishes the change that the last run left half made; if somebody has edited one of its files since, takes it back in
 * the others. It comes before anybody reads or writes the project.
 */
export async function finishJournal(project: string): Promise<void> {
  const held = await readJson<unknown>(journalOf(project), [])
  const changes = (Array.isArray(held) ? held.filter(isChange) : []).map((change) => ({
    ...change,
    path: join(project, change.path),
  }))
  if (changes.length > 0) await finish(project, changes)
  await rm(journalOf(project), { force: true }).catch(() => {})
}

async function finish(project: string, changes: readonly FileChange[]): Promise<void> {
  try {
    const texts = await Promise.all(changes.map(({ path }) => readForWriting(path).catch(() => undefined)))
    const isOurs = changes.every(({ before, text }, at) => texts[at] === before || texts[at] === text)
    for (const { path, before, text } of changes) {
      // A received project may bring a journal of its own.
      if (!(await insideRoot(project, path))) continue
      await (isOurs ? change(path, before, text) : change(path, text, before))
    }
    log("info", `[projects] ${project}: ${isOurs ? "finished" : "took back"} an edit that the last run left half made`)
  } catch (error) {
    log("warn", `[projects] ${project}: an edit was left half made: ${(error as Error).message}`)
  }
}

/** Nothing happens to a file that holds something else than `from`. */
async function change(path: string, from: string | null, to: string | null): Promise<void> {
  if (from === to) return
  if (to === null) removeFile(path, from!)
  else await replaceFile(path, to, from)
}

function isChange(value: unknown): value is FileChange {
  if (!isRecord(value) || typeof value.path !== "string") return false
  return [value.before, value.text].every((text) => text === null || typeof text === "string")
}

const journalOf = (project: string) => join(project, ".pelmor", "unfinished-edit.json")

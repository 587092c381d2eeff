import { rename, rm } from "node:fs/promises"
import { join, relative } from "node:path"
import { isRecord } from "../../../shared/is-record"
import { log } from "../../log/log"
import { ifUnreadable, ifUnusable } from "../if-missing"
import { insideRoot, isTaken } from "../paths"
import { ownFile, readOwn } from "../project/own-files"
import { removeFile, replaceFile } from "../writing/replace-file"
import { writeFileAtomic } from "../writing/write-file"

// What moves from one file to another is in neither between the two writes, and a film that moved is not where its clips
// look for it until they are told. If the app is ended right there, the journal of the project tells its next start what
// was on the way.

/** One file of a change; null stands for no file. */
export interface FileChange {
  path: string
  before: string | null
  text: string | null
}

/**
 * A file or folder that has another path before the texts that name it say so; both paths are relative to the project,
 * with forward slashes.
 */
export interface Move {
  from: string
  to: string
}

/** Relative to the project. A copy of a project has no use for it. */
export const JOURNAL = join(".pelmor", "unfinished-edit.json")

interface Journal {
  moves: readonly Move[]
  changes: readonly FileChange[]
}

/** What was moved in each project for texts that are still to be written. */
const moved = new Map<string, readonly Move[]>()

/** Notes what is about to move. The next start takes it back unless `journaled` or `settleMoves` came after it. */
export async function noteMoves(project: string, moves: readonly Move[]): Promise<void> {
  const all = [...(moved.get(project) ?? []), ...moves]
  moved.set(project, all)
  await write(project, { moves: all, changes: [] })
}

/** The step that moved something is done, whether or not texts went with it. */
export async function settleMoves(project: string): Promise<void> {
  if (moved.delete(project)) await clear(project)
}

/** A change that failed, and that the disk didn't let anybody take back whole: `left` is what would. */
export class HalfMade extends Error {
  constructor(
    override readonly cause: unknown,
    readonly left: readonly FileChange[],
  ) {
    super("half made")
  }
}

/** The projects that hold a part of such a change. The next edit begins with what is left. */
const halfMade = new Set<string>()

/** Makes a change of several files that `work` puts back itself if it fails. Their paths are absolute. */
export async function journaled<T>(
  project: string,
  changes: readonly FileChange[],
  work: () => Promise<T>,
): Promise<T> {
  if (halfMade.has(project)) await finishJournal(project)
  const moves = moved.get(project) ?? []
  if (changes.length === 0 || changes.length + moves.length < 2) return work()
  await write(project, { moves, changes })
  try {
    const result = await work()
    moved.delete(project)
    return result
  } catch (error) {
    if (!(error instanceof HalfMade)) throw error
    halfMade.add(project)
    // Where the disk takes this no more than the texts, the next edit makes the change after all: it is whole either way.
    if (moves.length === 0) await write(project, { moves, changes: error.left }).catch(ifUnreadable(undefined))
    throw error.cause
  } finally {
    if (moved.has(project)) await write(project, { moves, changes: [] })
    else if (!halfMade.has(project)) await clear(project)
  }
}

/**
 * Finishes the change that the last run left half made; if somebody has edited one of its files since, takes it back in
 * the others. It comes before anybody reads or writes the project.
 */
export async function finishJournal(project: string): Promise<void> {
  const text = await readOwn(project, JOURNAL).catch(ifUnreadable(null))
  // There is none, or one that can't be read now and may be whole.
  if (text === null) return
  const { moves, changes } = journalIn(project, text)
  const isSettled = moves.length + changes.length === 0 || (await finish(project, { moves, changes }))
  // What the disk refuses now is finished at the next start.
  if (!isSettled) return
  halfMade.delete(project)
  await clear(project).catch(() => {})
}

async function finish(project: string, { moves, changes }: Journal): Promise<boolean> {
  try {
    let isOurs = changes.length > 0
    for (const { path, before, text } of changes) {
      const now = await readOwn(project, path).catch(ifUnusable(undefined))
      isOurs &&= now !== undefined && [before, text].includes(now)
    }
    for (const { path, before, text } of changes) {
      // A received project may bring a journal of its own.
      const isOwn = await ownFile(project, path).catch(ifUnusable(undefined))
      if (isOwn) await (isOurs ? change(path, before, text) : change(path, text, before))
    }
    if (!isOurs) for (const move of moves.toReversed()) await takeBack(project, move)
    log("info", `[projects] ${project}: ${isOurs ? "finished" : "took back"} an edit that the last run left half made`)
    return true
  } catch (error) {
    log("warn", `[projects] ${project}: an edit was left half made: ${(error as Error).message}`)
    return !(error as NodeJS.ErrnoException).syscall
  }
}

/** Nothing happens to a file that holds something else than `from`. */
async function change(path: string, from: string | null, to: string | null): Promise<void> {
  if (from === to) return
  if (to === null) removeFile(path, from!)
  else await replaceFile(path, to, from)
}

async function takeBack(project: string, move: Move): Promise<void> {
  const [from, to] = [join(project, move.from), join(project, move.to)]
  const isOwn = (await insideRoot(project, from)) && (await insideRoot(project, to))
  if (isOwn && (await isTaken(to)) && !(await isTaken(from))) await rename(to, from)
}

/** The project may be elsewhere by the next start, so no path is written in full. */
async function write(project: string, { moves, changes }: Journal): Promise<void> {
  const held = changes.map((change) => ({ ...change, path: relative(project, change.path) }))
  await writeFileAtomic(await ownFile(project, JOURNAL), JSON.stringify({ moves, changes: held }))
}

function journalIn(project: string, text: string): Journal {
  const { moves, changes } = recordIn(text)
  const own = Array.isArray(changes) ? changes.filter(isChange) : []
  return {
    moves: Array.isArray(moves) ? moves.filter(isMove) : [],
    changes: own.map((change) => ({ ...change, path: join(project, change.path) })),
  }
}

/** One that is damaged holds nothing. */
function recordIn(text: string): Record<string, unknown> {
  try {
    const held: unknown = JSON.parse(text)
    return isRecord(held) ? held : {}
  } catch {
    return {}
  }
}

const clear = async (project: string) => rm(await ownFile(project, JOURNAL), { force: true })

function isMove(value: unknown): value is Move {
  return isRecord(value) && typeof value.from === "string" && typeof value.to === "string"
}

function isChange(value: unknown): value is FileChange {
  if (!isRecord(value) || typeof value.path !== "string") return false
  return [value.before, value.text].every((text) => text === null || typeof text === "string")
}

import { appendFile, readFile, stat, writeFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import pLimit from "p-limit"
import { fileStamp } from "../../../shared/media/stamp"
import { log } from "../../log/log"
import { userDataDir } from "../../user-data"
import { versionOf } from "../content/file-version"
import { sha1, sumOf } from "../content/sums"
import { ifMissing, ifUnreadable } from "../if-missing"
import { isTaken, makeFolder } from "../paths"
import { about } from "../writing/disk-errors"
import { freePath, pathBeside } from "../writing/free-name"
import { discard, putIfFree } from "../writing/replace-file"
import { moveOver, tempPath, writeFileAtomic } from "../writing/write-file"
import { ownFile } from "./own-files"

// Where people have files, the app's own are those that it wrote down as it made them, by the sum of what they hold. All
// others are a person's, whatever their names and dates say: nothing is written over them, and none of them is deleted.
//
//   const path = await writeNew(wanted, text)             // under the first free name
//   const made = await madeFiles(project.dir)
//   const path = await made.save(wanted, png)             // the same, or in the place of the app's own last one
//   await made.replace(path, wav)                         // under this name: what a person has there is set aside

/** Gives a finished file the first free name: the one asked for, or the next that counts on from it. */
export function placeNew(file: string, path: string): string {
  const place = freePath(path, (name) => !putIfFree(file, name))
  discard(file)
  return place
}

/** Has a file give up its name. It stays beside, under the next one that is free. */
export const setAside = (path: string): string => placeNew(path, path)

/** Writes a file that takes nobody's place, and gives its path. */
export const writeNew = (path: string, data: string | Uint8Array): Promise<string> =>
  written(path, data, async (temp) => placeNew(temp, path))

/** What the app made in a project, on whichever computer; without one, wherever an agent wanted it. */
export async function madeFiles(project?: string): Promise<MadeFiles> {
  return new MadeFiles(
    project ? await ownFile(project, join(".pelmor", "made-files")) : join(userDataDir(), "made-files"),
  )
}

const READ_AT_ONCE = 4
const MARK_BYTES = 65
/** Whoever made more than that meets the oldest ones as a person's. */
const MOST = 20_000

/** What was made in one place, by its sums, each on a line. They name no paths, for people move their folders. */
export class MadeFiles {
  /** Agents make thousands of pictures, which would soon take the place of all films in one list. */
  readonly #films: string

  constructor(private readonly record: string) {
    this.#films = `${record}-films`
  }

  /** Whether each of these files holds just what the app once wrote. */
  async has(...files: string[]): Promise<boolean> {
    const known = await marksIn(this.record)
    const are = pLimit(READ_AT_ONCE).map(files, async (file) => {
      const found = await stat(file).catch(ifMissing(undefined))
      if (known.size === 0 || !found?.isFile()) return false
      const isKnown = known.has(await sumOf(file))
      // Somebody may have saved it while it was read.
      return isKnown && versionOf(await stat(file)) === versionOf(found)
    })
    return !(await are).includes(false)
  }

  /** Writes down what was made, before it gets its name. */
  async add(...files: string[]): Promise<void> {
    await note(this.record, await pLimit(READ_AT_ONCE).map(files, (file) => sumOf(file)))
  }

  /** Whether a film is still as the app finished it. To read all of it would take minutes: its stamp has to do. */
  async hasFilm(path: string): Promise<boolean> {
    const mark = await filmMark(path).catch(ifUnreadable(""))
    return (await marksIn(this.#films)).has(mark)
  }

  async addFilm(path: string): Promise<void> {
    await note(this.#films, [await filmMark(path)])
  }

  /** Where a file would be put now that is still to be made. */
  async placeFor(path: string): Promise<string> {
    for (let place = 0; ; place++) {
      const name = pathBeside(path, place)
      if (!(await isTaken(name)) || (await this.has(name))) return name
    }
  }

  /** Puts a finished file in the place of the app's own last one, or beside what somebody else has put there. */
  async place(file: string, path: string): Promise<string> {
    await this.add(file)
    for (let place = 0; ; place++) {
      const name = pathBeside(path, place)
      const isNew = putIfFree(file, name)
      if (!isNew && !(await this.has(name))) continue
      await (isNew ? discard(file) : moveOver(file, name))
      return name
    }
  }

  /** The same for what is still to be written. */
  save(path: string, data: string | Uint8Array): Promise<string> {
    return written(path, data, (temp) => this.place(temp, path))
  }

  /** Writes a file that can have no other name. What somebody else has put there is set aside: gives where it is now. */
  replace(path: string, data: string | Uint8Array): Promise<string | undefined> {
    return written(path, data, async (temp) => {
      await this.add(temp)
      if (putIfFree(temp, path)) return undefined
      const theirs = await this.setAside(path)
      await moveOver(temp, path)
      return theirs
    })
  }

  /** Has a file give up its name unless it is the app's own. */
  async setAside(path: string): Promise<string | undefined> {
    return (await isTaken(path)) && !(await this.has(path)) ? setAside(path) : undefined
  }
}

async function marksIn(record: string): Promise<Set<string>> {
  return new Set((await readFile(record, "utf8").catch(ifUnreadable(""))).split("\n").filter(Boolean))
}

/** What can't be noted is met as a person's, and costs nobody the file that was made. */
async function note(record: string, marks: readonly string[]): Promise<void> {
  try {
    await makeFolder(dirname(record))
    await appendFile(record, marks.map((mark) => `${mark}\n`).join(""))
    if ((await stat(record)).size <= 2 * MOST * MARK_BYTES) return
    await writeFileAtomic(record, `${[...(await marksIn(record))].slice(-MOST).join("\n")}\n`)
  } catch (error) {
    log("warn", `[files] ${record} could not be written: ${(error as Error).message}`)
  }
}

const filmMark = async (path: string) => `${fileStamp(await stat(path))} ${sha1(basename(path))}`

async function written<T>(path: string, data: string | Uint8Array, place: (temp: string) => Promise<T>): Promise<T> {
  const temp = tempPath(path)
  await makeFolder(dirname(path))
  try {
    await writeFile(temp, data, { flush: true })
    return await place(temp)
  } catch (error) {
    throw about(path, error, temp)
  } finally {
    discard(temp)
  }
}

import { constants } from "node:fs"
import { copyFile, mkdir, readdir, rm, stat } from "node:fs/promises"
import { basename, isAbsolute, join } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { kindOf } from "../../../shared/media/assets"
import { held } from "../../calls/held-files"
import { ifMissing } from "../../files/if-missing"
import { makeFolder } from "../../files/paths"
import { placeNew } from "../../files/project/made-files"
import { serial } from "../../files/serial"
import { freeTake } from "../../files/writing/free-name"
import { removeStaleTemps, tempPath } from "../../files/writing/write-file"
import { JUNK } from "../../workspaces/workspace-files"

// A library owns its bytes: files are copied in, and what they were copied from is never touched. Windows are served
// what lies in there, so it holds media and nothing else.

/** Cameras write their clips eight folders deep. A link may lead round and round. */
const DEEPEST = 32

/** Copies files and folders into a folder, each under a free name; gives the names. */
export async function importFiles(folder: string, files: readonly string[]): Promise<string[]> {
  for (const file of files) await checkMedia(file)
  await makeFolder(folder)
  await removeStaleTemps(folder)
  const names: string[] = []
  for (const file of files) names.push(await copyIn(folder, file))
  return names
}

/** One write at a time in each library, so that no two imports take one name. */
export function libraryTurn<T>(root: string, work: () => Promise<T>): Promise<T> {
  return serial(`library:${root}`, work)
}

async function checkMedia(file: string): Promise<void> {
  if (!isAbsolute(file)) {
    throw invalidInput(`${file} is not an absolute path. Pass the full path of each file to import.`)
  }
  if (!(await isReadable(file))) {
    throw new Failure("not-found", `${file} cannot be read. Is it still there?`)
  }
  const other = await findOther(file, 0)
  if (other === undefined) return
  throw invalidInput(
    `${other} is not a video, audio, image or caption file, and a library holds only media. Choose media files, or a folder of them.`,
  )
}

/** The first thing in a file or folder that is no media. */
async function findOther(path: string, depth: number): Promise<string | undefined> {
  if (!(await stat(path)).isDirectory()) return kindOf(path) === "other" ? path : undefined
  if (depth > DEEPEST) return path
  for (const name of await mediaNames(path)) {
    const other = await findOther(join(path, name), depth + 1)
    if (other !== undefined) return other
  }
}

async function copyIn(folder: string, file: string): Promise<string> {
  const copy = tempPath(join(folder, "copy"))
  try {
    await copyMedia(file, copy)
    const taken = new Set(await readdir(folder))
    const name = freeTake(basename(file), (name) => taken.has(name))
    return basename(placeNew(copy, join(folder, name)))
  } finally {
    await rm(copy, { recursive: true, force: true })
  }
}

/** Links are followed: the library gets the bytes. */
async function copyMedia(from: string, to: string): Promise<void> {
  if (!(await stat(from)).isDirectory()) return copyFile(held(from), to, constants.COPYFILE_FICLONE)
  await mkdir(to)
  for (const name of await mediaNames(from)) await copyMedia(join(from, name), join(to, name))
}

/** A link whose file has gone is left behind. */
async function mediaNames(folder: string): Promise<string[]> {
  const names = (await readdir(folder)).filter((name) => !name.startsWith(".") && !JUNK.includes(name))
  const isThere = await Promise.all(names.map((name) => isReadable(join(folder, name))))
  return names.filter((_, i) => isThere[i])
}

const isReadable = (path: string) => stat(path).then(Boolean, ifMissing(false))

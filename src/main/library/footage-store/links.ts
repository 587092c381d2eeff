import { chmod, copyFile, link, lstat, readFile, rm, stat, symlink } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import { ifMissing } from "../../files/if-missing"
import { exists, insideRoot, linkText } from "../../files/paths"
import { moveOver, tempPath } from "../../files/writing/write-file"
import { TEXT_FILE, TEXT_MAX, textAsset } from "../../projects/source/tracked-files"
import { idOfStoreName, storedFiles } from "./store"

// What stands at a library path. It changes in one step, from one whole thing to another, so that whoever reads the
// path always finds a file there.

/** Puts a link to a stored file, which nobody can write to, at a library path. */
export async function replaceWithLink(abs: string, target: string): Promise<boolean> {
  let isHard = false
  const isDone = await replaceWith(abs, async (temp) => {
    try {
      await symlink(relative(dirname(abs), target), temp, "file")
    } catch (error) {
      if (process.platform !== "win32" || (error as NodeJS.ErrnoException).code !== "EPERM") throw error
      await link(target, temp)
      isHard = true
    }
  })
  // A hard link shares the mark, and Windows would refuse to remove it from the library.
  if (isDone && !isHard) await chmod(target, 0o444).catch(() => {})
  return isDone
}

/** Puts a link to a file outside the project at a library path. */
export function linkOutside(abs: string, target: string): Promise<boolean> {
  return replaceWith(abs, (temp) => symlink(target, temp))
}

/** Many outer drives know no links. */
export async function canLinkIn(folder: string): Promise<boolean> {
  const probe = tempPath(join(folder, "probe"))
  const isMade = await linkOutside(probe, folder)
  await rm(probe, { force: true })
  return isMade
}

/** Puts an ordinary file, which people can edit, at a library path. */
export function placeCopy(abs: string, from: string): Promise<boolean> {
  return replaceWith(abs, async (temp) => {
    await copyFile(from, temp)
    await chmod(temp, 0o644)
  })
}

/** Whether a file, or the file that a link leads to, is one that versions hold as text. */
export async function isTextFile(abs: string): Promise<boolean> {
  const name = basename(abs)
  if (!TEXT_FILE.test(name)) return false
  try {
    const entry = await stat(abs)
    return entry.isFile() && entry.size <= TEXT_MAX && textAsset(name, entry.size, await readFile(abs))
  } catch (error) {
    return ifMissing(false)(error)
  }
}

/** Tells of a library path which stored file it is a link to. */
export function linksInto(stored: ReadonlyMap<string, string>): (abs: string) => Promise<string | null> {
  let twins: Promise<Map<string, string>> | undefined
  return async (abs) => {
    const text = await linkText(abs)
    if (text !== undefined) return idOfLink(text)
    const entry = await lstat(abs, { bigint: true }).catch(ifMissing(undefined))
    if (!entry?.isFile() || entry.nlink === 1n) return null
    twins ??= idsByFile(stored)
    return (await twins).get(`${entry.dev}:${entry.ino}`) ?? null
  }
}

/**
 * Points a link into the store at its file again if it leads nowhere: it is relative, and people sort their libraries.
 * False for anything else.
 */
export async function repairLink(dir: string, abs: string): Promise<boolean> {
  const read = async () => (await linkText(abs)) ?? ""
  const text = await read()
  const id = idOfLink(text)
  // What lies in a folder that is linked in stays as it is.
  if (!id || (await exists(abs)) || !(await insideRoot(dir, abs))) return false
  const target = (await storedFiles(dir)).get(id)
  // It may have been renamed meanwhile, and not be there for that.
  if ((await read()) !== text) return false
  return target !== undefined && (await replaceWithLink(abs, target)) && exists(abs)
}

/** A link may say its way in full, from a time when it did. */
function idOfLink(text: string): string | null {
  return text.split(/[\\/]/).includes("media") ? idOfStoreName(text) : null
}

async function idsByFile(stored: ReadonlyMap<string, string>): Promise<Map<string, string>> {
  const ids = new Map<string, string>()
  for (const [id, path] of stored) {
    const entry = await lstat(path, { bigint: true }).catch(ifMissing(undefined))
    if (entry) ids.set(`${entry.dev}:${entry.ino}`, id)
  }
  return ids
}

async function replaceWith(abs: string, make: (temp: string) => Promise<void>): Promise<boolean> {
  // Not named after the file, whose name may be as long as names can be.
  const temp = tempPath(join(dirname(abs), "link"))
  try {
    await make(temp)
    await moveOver(temp, abs)
    return true
  } catch {
    return false
  } finally {
    // Moving one hard link of a file over another one leaves both.
    await rm(temp, { force: true })
  }
}

import type { Stats } from "node:fs"
import { chmod, constants, copyFile, link, lstat, open, realpath, rename, rm, utimes } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { fileVersion, versionOf } from "../../files/content/file-version"
import { filesBeingWritten } from "../../files/folders/open-files"
import { ifMissing } from "../../files/if-missing"
import { realFolder } from "../../files/paths"
import { moveOver, removeStaleTemps, tempPath } from "../../files/writing/write-file"
import { keepDate } from "../../media/take-stamp"
import { TEXT_FILE } from "../../projects/source/tracked-files"
import { assetsDir, libraryEntries } from "./library"
import { canLinkIn, isTextFile, linksInto, placeCopy, replaceWithLink } from "./links"
import { idInStore, prepareStore, storeDir, storedFiles, storeName } from "./store"

/** A file that changed more recently may still be being written, so no link takes its place. */
const QUIET_MS = 10_000

/** Nor is it copied unless it has stood still for so long. */
const STILL_MS = 1000

/** A clock that runs ahead is off by less: a file dated further ahead says nothing about when it was written. */
const AHEAD_MAX_MS = 24 * 60 * 60 * 1000

/**
 * What one run copies at most where the disk can't clone files. A file without content, however long it says it is,
 * would fill the disk; what is left out gets its link as soon as it is quiet.
 */
const COPIED_MAX = 4 * 2 ** 30

const STILL_WRITTEN = "it is still being written"

/** Library paths, with forward slashes. */
interface IngestResult {
  /** Their bytes are in the store now. */
  moved: string[]
  /** A copy of their bytes is in the store; they stay as they are until they are quiet. */
  copied: string[]
  /** Texts that were links into the store and are ordinary files again. */
  restored: string[]
  /** Files that the store doesn't hold. */
  skipped: { path: string; why: string }[]
}

interface IngestOptions {
  now?: number
  quietMs?: number
}

/** Keeps the bytes of every library file in the store and leaves a link to them in the place of each that is quiet. */
export async function ingest(
  dir: string,
  { now = Date.now(), quietMs = QUIET_MS }: IngestOptions = {},
): Promise<IngestResult> {
  const result: IngestResult = { moved: [], copied: [], restored: [], skipped: [] }
  const stored = await storedFiles(dir)
  const storedAt = linksInto(stored)
  const { files, links } = await libraryEntries(dir)
  const folders = new Set([...files, ...links].map((path) => dirname(join(assetsDir(dir), path))))
  for (const folder of [...folders, storeDir(dir)]) await removeStaleTemps(folder)

  const fresh: string[] = []
  let beingWritten: Promise<Set<string>> | undefined
  let isPrepared = false

  /** People edit texts in place, so a text that once went into the store comes back as a file of its own. */
  async function restoreText(path: string, abs: string, id: string): Promise<boolean> {
    const bytes = stored.get(id)
    if (!bytes || !(await isTextFile(abs))) return false
    if (await placeCopy(abs, bytes)) result.restored.push(path)
    return true
  }

  for (const path of links) {
    const abs = join(assetsDir(dir), path)
    const id = TEXT_FILE.test(path) && (await storedAt(abs))
    if (id) await restoreText(path, abs, id)
  }
  for (const path of files) {
    const abs = join(assetsDir(dir), path)
    const entry = await lstat(abs).catch(ifMissing(undefined))
    if (!entry?.isFile()) continue
    const skip = (why: string) => void result.skipped.push({ path, why })

    if (entry.nlink > 1) {
      const id = await storedAt(abs)
      if (!id) skip("it has other hard links, so it is the user's file elsewhere too")
      else if (!(await restoreText(path, abs, id)) && process.platform !== "win32") {
        // The app ended between the two steps of keeping it.
        if (await replaceWithLink(abs, stored.get(id)!)) result.moved.push(path)
      }
      continue
    }
    if (await isTextFile(abs)) continue
    if (!isPrepared) await prepareStore(dir)
    isPrepared = true
    const age = now - entry.mtimeMs
    if (quietMs > 0 && age < quietMs && age > -AHEAD_MAX_MS) {
      fresh.push(path)
      continue
    }
    // A program may hold a file for long before it writes on, and what it writes then would be in no film.
    beingWritten ??= filesBeingWritten(await realFolder(assetsDir(dir)))
    if ((await beingWritten).has(await realpath(abs))) {
      skip(STILL_WRITTEN)
      continue
    }
    const why = await keep(dir, abs, entry, stored)
    if (why) skip(why)
    else result.moved.push(path)
  }
  let room = COPIED_MAX
  for (const path of fresh) {
    const abs = join(assetsDir(dir), path)
    const size = (await lstat(abs).catch(ifMissing(undefined)))?.size ?? 0
    const why = await keepCopy(dir, abs, stored, size > room)
    if (size <= room) room -= size
    if (why) result.skipped.push({ path, why })
    else result.copied.push(path)
  }
  return result
}

/** Gives the reason why a file stays where it is. */
async function keep(dir: string, abs: string, entry: Stats, stored: Map<string, string>): Promise<string | undefined> {
  try {
    const { id, twin } = await idInStore(stored, await fileVersion(abs, entry))
    if (await hasChanged(abs, entry)) return STILL_WRITTEN
    if (twin) {
      keepDate(abs, entry, await lstat(twin))
      return (await replaceWithLink(abs, twin)) ? undefined : "no link could be made here"
    }

    const target = join(storeDir(dir), storeName(basename(abs), id))
    const takeBack = await addToStore(abs, target, entry.mode)
    if (!(await replaceWithLink(abs, target))) {
      await takeBack()
      return "no link could be made here"
    }
    stored.set(id, target)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    return code === "EXDEV" ? "it is on another drive than the project" : `it could not be moved (${code})`
  }
}

/** Whoever made a file moments ago may replace it as soon, and may write on: so the store gets bytes of its own. */
async function keepCopy(
  dir: string,
  abs: string,
  stored: Map<string, string>,
  onlyClone: boolean,
): Promise<string | undefined> {
  const temp = tempPath(join(storeDir(dir), "copy"))
  try {
    const entry = await lstat(abs)
    const stillIn = entry.mtimeMs + STILL_MS - Date.now()
    if (stillIn > 0) await sleep(Math.min(stillIn, STILL_MS))
    if (await hasChanged(abs, entry)) return STILL_WRITTEN
    const { id, twin } = await idInStore(stored, await fileVersion(abs, entry))
    if (twin) return undefined
    await copyFile(abs, temp, onlyClone ? constants.COPYFILE_FICLONE_FORCE : constants.COPYFILE_FICLONE)
    // Once a link leads here the file shall seem unchanged, or every window would read and draw its footage anew.
    await utimes(temp, entry.atime, new Date(Math.round(entry.mtimeMs)))
    await settleOnDisk(temp)
    if (await hasChanged(abs, entry)) return STILL_WRITTEN
    const target = join(storeDir(dir), storeName(basename(abs), id))
    await moveOver(temp, target)
    stored.set(id, target)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (onlyClone) return "it is too big to copy while it is new"
    return code === "ENOSPC" ? "the disk has no room for a copy" : `it could not be copied (${code})`
  } finally {
    await rm(temp, { force: true })
  }
}

async function settleOnDisk(path: string): Promise<void> {
  await chmod(path, 0o644)
  const file = await open(path, "r+")
  try {
    await file.sync()
    await file.chmod(0o444)
  } finally {
    await file.close()
  }
}

async function hasChanged(abs: string, entry: Stats): Promise<boolean> {
  const now = await lstat(abs).catch(ifMissing(undefined))
  return !now || versionOf(now) !== versionOf(entry)
}

/**
 * Gives a file a second name, in the store, so that it is never away from its first; only on a disk without hard links
 * it has to move. No stored file has that name: its id would be known.
 */
async function addToStore(abs: string, target: string, mode: number): Promise<() => Promise<void>> {
  // Whatever happens from here on, nobody writes into stored bytes. Windows would not let the link take the place of
  // a read-only file.
  if (process.platform !== "win32") await chmod(abs, 0o444)
  const release = () => chmod(abs, mode)
  try {
    await link(abs, target)
    return () => rm(target).then(release)
  } catch (error) {
    try {
      const { code = "" } = error as NodeJS.ErrnoException
      if (["EXDEV", "EEXIST"].includes(code) || !(await canLinkIn(dirname(abs)))) throw error
      await rename(abs, target)
      return () => rename(target, abs).then(release)
    } catch (error) {
      await release()
      throw error
    }
  }
}

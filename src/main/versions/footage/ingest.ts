import type { Stats } from "node:fs"
import { chmod, link, lstat, rename, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { removeStaleTemps } from "../../files/write-file"
import { TEXT_FILE } from "../tracked-files"
import { contentId, sameBytes } from "./content-id"
import { assetsDir, libraryEntries } from "./library"
import { canLinkIn, isTextFile, linksInto, placeCopy, replaceWithLink } from "./links"
import { prepareStore, storeDir, storedFiles, storeName } from "./store"

/** A file that changed more recently may still be being written. */
export const QUIET_MS = 10_000

/** Library paths, with forward slashes. */
export interface IngestResult {
  /** Their bytes are in the store now. */
  moved: string[]
  /** Texts that were links into the store and are ordinary files again. */
  restored: string[]
  /** Files that stay as they are. */
  skipped: { path: string; why: string }[]
}

export interface IngestOptions {
  now?: number
  quietMs?: number
}

/** Keeps the bytes of every library file in the store and leaves a link to them in the file's place. */
export async function ingest(
  dir: string,
  { now = Date.now(), quietMs = QUIET_MS }: IngestOptions = {},
): Promise<IngestResult> {
  const result: IngestResult = { moved: [], restored: [], skipped: [] }
  const stored = await storedFiles(dir)
  const storedAt = linksInto(stored)
  const { files, links } = await libraryEntries(dir)
  const folders = new Set([...files, ...links].map((path) => dirname(join(assetsDir(dir), path))))
  for (const folder of folders) await removeStaleTemps(folder)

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
    const entry = await lstat(abs).catch(() => undefined)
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
    if (quietMs > 0 && now - entry.mtimeMs < quietMs) {
      skip("it changed moments ago and may still be being written")
      continue
    }
    if (!isPrepared) await prepareStore(dir)
    isPrepared = true
    const why = await keep(dir, abs, entry, stored)
    if (why) skip(why)
    else result.moved.push(path)
  }
  return result
}

/** Gives the reason why a file stays where it is. */
async function keep(dir: string, abs: string, entry: Stats, stored: Map<string, string>): Promise<string | undefined> {
  const hasChanged = async () => {
    const now = await lstat(abs).catch(() => undefined)
    return now?.ino !== entry.ino || now.size !== entry.size || now.mtimeMs !== entry.mtimeMs
  }
  try {
    const id = await contentId({ source: abs, size: entry.size, mtime: entry.mtimeMs })
    const twin = stored.get(id)
    if (twin && !(await sameBytes(twin, abs))) return `its content id ${id} matches a stored file with different bytes`
    if (await hasChanged()) return "it changed while it was being read"
    if (twin) return (await replaceWithLink(abs, twin)) ? undefined : "no link could be made here"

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

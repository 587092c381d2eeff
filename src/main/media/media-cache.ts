import { readdir, rm, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { sha1 } from "../files/content/sums"
import { ifUnreadable } from "../files/if-missing"
import { ownFile, ownFolder } from "../files/project/own-files"
import { writeFileAtomic } from "../files/writing/write-file"
import { takeStamp } from "./take-stamp"

// What was computed from a project's media to show it, kept in the project and made again on demand.

const CACHE_KINDS = ["peaks", "thumbs", "sync"] as const

type CacheKind = (typeof CACHE_KINDS)[number]

const folderOf = (kind: CacheKind) => join(".pelmor", "cache", kind)

export function cacheFile(projectDir: string, kind: CacheKind, name: string): Promise<string> {
  return ownFile(projectDir, join(folderOf(kind), name))
}

/** A name for what is computed from a file: a file that was replaced has another one. */
export async function cacheKey(path: string, extra: string): Promise<string> {
  const state = await stat(path).then((found) => takeStamp(path, found), ifUnreadable("unknown"))
  return sha1(`${path}:${state}:${extra}`).slice(0, 24)
}

/** So many files stay of a kind: a film that is rendered anew all day leaves what was made of it before. */
const MOST_KEPT = 20_000
/** That many are written before they are counted again. */
const UNCOUNTED = 500

const written = new Map<string, number>()

/** Keeps what was made, for which the oldest may go. A folder that can't be written to costs time, not the answer. */
export async function keepInCache(file: string, made: string | Uint8Array): Promise<void> {
  await writeFileAtomic(file, made).catch(() => {})
  const folder = dirname(file)
  const before = written.get(folder) ?? 0
  written.set(folder, before + 1)
  if (before % UNCOUNTED === 0) void dropOldest(folder).catch(() => {})
}

async function dropOldest(folder: string): Promise<void> {
  const names = await readdir(folder)
  if (names.length <= MOST_KEPT) return
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name)
      return { path, madeMs: await stat(path).then(({ mtimeMs }) => mtimeMs, ifUnreadable(0)) }
    }),
  )
  const old = files.sort((a, b) => b.madeMs - a.madeMs).slice(MOST_KEPT)
  for (const { path } of old) await rm(path, { force: true })
}

/** The bytes that these projects' caches take. */
export async function mediaCacheSize(projectDirs: readonly string[]): Promise<number> {
  const sizes = await Promise.all((await cacheFolders(projectDirs)).map(folderSize))
  return sizes.reduce((sum, size) => sum + size, 0)
}

/** Empties these projects' caches; gives the bytes that they took. */
export async function clearMediaCache(projectDirs: readonly string[]): Promise<number> {
  const size = await mediaCacheSize(projectDirs)
  await Promise.all((await cacheFolders(projectDirs)).map((folder) => rm(folder, { recursive: true, force: true })))
  return size
}

export function cacheFolder(projectDir: string, kind: CacheKind): Promise<string> {
  return ownFolder(projectDir, folderOf(kind))
}

/** What stands in the place of a cache and is no folder of the project's own stays as it is. */
async function cacheFolders(projectDirs: readonly string[]): Promise<string[]> {
  const folders = projectDirs.flatMap((dir) => CACHE_KINDS.map((kind) => cacheFolder(dir, kind)))
  const found = await Promise.allSettled(folders)
  return found.flatMap((folder) => (folder.status === "fulfilled" ? [folder.value] : []))
}

async function folderSize(folder: string): Promise<number> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(ifUnreadable([]))
  const sizes = entries
    .filter((entry) => entry.isFile())
    .map((file) => stat(join(file.parentPath, file.name)).then(({ size }) => size, ifUnreadable(0)))
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
}

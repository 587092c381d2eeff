import { readdir, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import { sha1 } from "../../files/content/sums"
import { ifUnreadable } from "../../files/if-missing"
import { ownFile, ownFolder } from "../../files/project/own-files"
import { takeStamp } from "../take-stamp"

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

import { lstat, readlink, stat } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { isDeepStrictEqual } from "node:util"
import { dump, loadAll } from "js-yaml"
import pLimit from "p-limit"
import { isRecord } from "../../../shared/is-record"
import { readForWriting } from "../../files/content"
import { replaceFile } from "../../files/replace-file"
import { serial } from "../../files/serial"
import { contentId, stampOf } from "./content-id"
import { assetsDir, isLinkedIn, libraryEntries } from "./library"
import { linksInto } from "./links"
import { idInStore, storedFiles } from "./store"

// `assets.yml` is the library's list, and text, so versions hold it: it tells them which bytes stood at which path.
// People edit it too, and what they add to it stays.

const HEADER = "# Asset library. Edited by the app; hand edits are read on the next load.\n"

const LOOKED_AT_AT_ONCE = 8

export interface LibraryFile {
  /** In the library, with forward slashes. */
  path: string
  /** The content id. */
  id?: string
  /** What the path links to, if that lies outside the project. */
  source?: string
}

/** The files that a manifest names; none when it has a mistake. */
export function manifestFiles(text: string): LibraryFile[] {
  return records(read(text)).flatMap(({ path, id, source }) => {
    if (path.split("/").includes("..")) return []
    return { path, ...(typeof id === "string" && { id }), ...(typeof source === "string" && { source }) }
  })
}

/** Brings the manifest in step with the library; one with a mistake or in another encoding is left as it is. */
export function noteFootage(dir: string): Promise<void> {
  return serial(`${dir}#assets`, async () => {
    const file = join(dir, "assets.yml")
    const text = await readForWriting(file).catch(() => undefined)
    const manifest = text !== undefined && read(text ?? "")
    if (!manifest) return
    const before = new Map(records(manifest).map((record) => [record.path, record]))
    const assets = (await libraryFiles(dir)).map((found) => {
      const { source: _, ...known }: Record<string, unknown> = before.get(found.path) ?? {}
      before.delete(found.path)
      // A linked file that is away for now keeps the id that it had.
      return { ...known, ...found }
    })
    for (const record of before.values()) if (!(await isGone(dir, record.path))) assets.push(record)
    if (isDeepStrictEqual(assets, manifest.assets ?? [])) return
    await replaceFile(file, HEADER + dump({ version: 1, ...manifest, assets }), text)
  })
}

async function libraryFiles(dir: string): Promise<LibraryFile[]> {
  const stored = await storedFiles(dir)
  const storedAt = linksInto(stored)
  const { files, links } = await libraryEntries(dir)
  const limit = pLimit(LOOKED_AT_AT_ONCE)
  const look = async (path: string): Promise<LibraryFile> => {
    const abs = join(assetsDir(dir), path)
    const kept = await storedAt(abs)
    // Else it is another project's footage.
    if (kept && stored.has(kept)) return { id: kept, path }
    const target = await readlink(abs).catch(() => undefined)
    const id = await (target === undefined ? idHere(stored, abs) : idOf(abs))
    return { ...(id && { id }), path, ...(target && { source: resolve(dirname(abs), target) }) }
  }
  return Promise.all([...files, ...links].sort().map((path) => limit(look, path)))
}

/** What lies in a folder that is linked in, or cannot be read, may only be away. */
async function isGone(dir: string, path: string): Promise<boolean> {
  if (await isLinkedIn(dir, path)) return false
  return lstat(join(assetsDir(dir), path)).then(
    () => false,
    ({ code }) => code === "ENOENT" || code === "ENOTDIR",
  )
}

async function idHere(stored: ReadonlyMap<string, string>, abs: string): Promise<string | undefined> {
  try {
    return (await idInStore(stored, stampOf(abs, await stat(abs)))).id
  } catch {
    return undefined
  }
}

/** The content id of what lies elsewhere; nothing for a folder, or for what is away. */
export async function idOf(source: string): Promise<string | undefined> {
  try {
    const entry = await stat(source)
    return entry.isFile() ? await contentId(stampOf(source, entry)) : undefined
  } catch {
    return undefined
  }
}

function read(text: string): Record<string, unknown> | undefined {
  try {
    const [manifest = {}] = loadAll(text)
    return isRecord(manifest) ? manifest : undefined
  } catch {
    return undefined
  }
}

function records(manifest: Record<string, unknown> | undefined): (Record<string, unknown> & { path: string })[] {
  const assets = Array.isArray(manifest?.assets) ? manifest.assets : []
  return assets.filter((record) => isRecord(record) && typeof record.path === "string")
}

import { readFile, readlink, stat } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { isDeepStrictEqual } from "node:util"
import { parse, stringify } from "yaml"
import { isRecord } from "../../../shared/is-record"
import { replaceFile } from "../../edit/source/replace-file"
import { serial } from "../../util/serial"
import { contentId } from "./content-id"
import { assetsDir, libraryEntries } from "./library"
import { linksInto } from "./links"
import { storedFiles } from "./store"

// `assets.yml` is the library's list, and text, so versions hold it: it tells them which bytes stood at which path.
// People edit it too, and what they add to it stays.

const HEADER = "# Asset library. Edited by the app; hand edits are read on the next load.\n"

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

/** Brings the manifest in step with the library; one with a mistake is left to whoever made it. */
export function noteFootage(dir: string): Promise<void> {
  return serial(`${dir}#assets`, async () => {
    const file = join(dir, "assets.yml")
    const text = await readFile(file, "utf8").catch(() => null)
    const manifest = read(text ?? "")
    if (!manifest) return
    const before = new Map(records(manifest).map((record) => [record.path, record]))
    const assets = (await libraryFiles(dir)).map((found) => {
      const { source: _, ...known }: Record<string, unknown> = before.get(found.path) ?? {}
      // A linked file that is away for now keeps the id that it had.
      return { ...known, ...found }
    })
    if (isDeepStrictEqual(assets, manifest.assets ?? [])) return
    await replaceFile(file, HEADER + stringify({ version: 1, ...manifest, assets }), text)
  })
}

async function libraryFiles(dir: string): Promise<LibraryFile[]> {
  const storedAt = linksInto(await storedFiles(dir))
  const { files, links } = await libraryEntries(dir)
  const found: LibraryFile[] = []
  for (const path of [...files, ...links].sort()) {
    const abs = join(assetsDir(dir), path)
    const stored = await storedAt(abs)
    const target = stored ? undefined : await readlink(abs).catch(() => undefined)
    const id = stored ?? (await idOf(abs))
    found.push({ ...(id && { id }), path, ...(target && { source: resolve(dirname(abs), target) }) })
  }
  return found
}

async function idOf(source: string): Promise<string | undefined> {
  try {
    const entry = await stat(source)
    return entry.isFile() ? await contentId({ source, size: entry.size, mtime: entry.mtimeMs }) : undefined
  } catch {
    return undefined
  }
}

function read(text: string): Record<string, unknown> | undefined {
  try {
    const manifest = parse(text) ?? {}
    return isRecord(manifest) ? manifest : undefined
  } catch {
    return undefined
  }
}

function records(manifest: Record<string, unknown> | undefined): (Record<string, unknown> & { path: string })[] {
  const assets = Array.isArray(manifest?.assets) ? manifest.assets : []
  return assets.filter((record) => isRecord(record) && typeof record.path === "string")
}

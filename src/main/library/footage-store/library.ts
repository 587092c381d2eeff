import type { Dirent } from "node:fs"
import { lstat, readdir } from "node:fs/promises"
import { join } from "node:path"

/** How programs name files that are on their way. */
const IN_PROGRESS = /\.(part|tmp|crdownload|download|ytdl)$/i

/** Paths in the library, with forward slashes. */
export interface LibraryEntries {
  files: string[]
  links: string[]
}

export function assetsDir(dir: string): string {
  return join(dir, "assets")
}

/**
 * What lies in a project's library itself, in order. Nobody looks into folders that are linked in from elsewhere, nor
 * into the data of tools.
 */
export async function libraryEntries(dir: string): Promise<LibraryEntries> {
  const found: LibraryEntries = { files: [], links: [] }
  const root = assetsDir(dir)

  async function walk(folder: string): Promise<void> {
    const entries = await readdir(join(root, folder), { withFileTypes: true }).catch((): Dirent[] => [])
    for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
      if (entry.name.startsWith(".") || IN_PROGRESS.test(entry.name)) continue
      const path = folder ? `${folder}/${entry.name}` : entry.name
      if (entry.isDirectory()) await walk(path)
      else if (entry.isFile()) found.files.push(path)
      else if (entry.isSymbolicLink()) found.links.push(path)
    }
  }

  if (!(await isLink(root))) await walk("")
  return found
}

/** Whether a folder on the way to a library path, `assets` included, is linked in from elsewhere. */
export async function isLinkedIn(dir: string, path: string): Promise<boolean> {
  const folders = path.split("/").slice(0, -1)
  for (let depth = 0; depth <= folders.length; depth++) {
    if (await isLink(join(assetsDir(dir), ...folders.slice(0, depth)))) return true
  }
  return false
}

async function isLink(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => undefined))?.isSymbolicLink() ?? false
}

import { lstat, realpath } from "node:fs/promises"
import { basename, join } from "node:path"
import pLimit from "p-limit"
import { walkFolder } from "../../files/folders/walk-folder"
import { ifMissing, ifUnreadable } from "../../files/if-missing"

/** How programs name files that are on their way. */
const IN_PROGRESS = /\.(part|tmp|crdownload|download|ytdl)$/i

/** Paths in the library, with forward slashes. */
interface LibraryEntries {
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
  const root = assetsDir(dir)
  if (await isLink(root)) return { files: [], links: [] }
  const isMedia = (name: string) => !name.startsWith(".") && !IN_PROGRESS.test(name)
  const { files, links } = await walkFolder(root, (_path, name) => isMedia(name))
  return {
    files: files.filter((path) => isMedia(basename(path))),
    links: links.filter((path) => isMedia(basename(path))),
  }
}

const READ_AT_ONCE = 16

/** The links of a project's library, by where they lead. Those to what is away are left out. */
export async function linksOf(dir: string): Promise<Map<string, string>> {
  const { links } = await libraryEntries(dir)
  const targets = await pLimit(READ_AT_ONCE).map(links, (path) =>
    realpath(join(assetsDir(dir), path)).catch(ifUnreadable("")),
  )
  return new Map(links.flatMap((path, i) => (targets[i] ? [[targets[i], path]] : [])))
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
  return (await lstat(path).catch(ifMissing(undefined)))?.isSymbolicLink() ?? false
}

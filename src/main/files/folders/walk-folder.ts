import type { Dirent } from "node:fs"
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { ifMissing, ifUnreadable } from "../if-missing"

// A folder may hold a million others. They are read in slices, so that nobody waits in line behind all of them, and up to
// a limit.

const USUAL: WalkLimits = { entries: 200_000, folders: 10_000 }

const READ_AT_ONCE = 32

/** Paths relative to the folder, with forward slashes, each list in order. */
export interface FolderWalk {
  files: string[]
  links: string[]
  /** Devices, pipes and sockets. */
  others: string[]
  /** Whether all of it was read: the limit left nothing out, and no folder refused. */
  isWhole: boolean
}

export interface WalkLimits {
  entries: number
  folders: number
}

/** What lies in a folder and in those of its folders that are `entered`. No link is followed. */
export async function walkFolder(
  root: string,
  entered: (path: string, name: string) => boolean = () => true,
  most = USUAL,
): Promise<FolderWalk> {
  const [files, links, others]: [string[], string[], string[]] = [[], [], []]
  const folders = [""]
  let seen = 0
  let isRead = true
  const isWithin = () => seen <= most.entries && folders.length <= most.folders
  for (let read = 0; read < folders.length && isWithin(); ) {
    const slice = folders.slice(read, read + READ_AT_ONCE)
    read += slice.length
    const found = await Promise.all(slice.map((folder) => entriesIn(root, folder)))
    // What lies in a folder that can't be read now is unknown, and not gone.
    isRead &&= !found.includes(undefined)
    for (const { path, entry } of found.flatMap((entries) => entries ?? [])) {
      seen++
      if (!isWithin()) break
      if (entry.isFile()) files.push(path)
      else if (entry.isSymbolicLink()) links.push(path)
      else if (!entry.isDirectory()) others.push(path)
      else if (entered(path, entry.name)) folders.push(path)
    }
  }
  return { files: files.sort(), links: links.sort(), others: others.sort(), isWhole: isRead && isWithin() }
}

/** In order, so that the limit leaves out the same ones each time. */
async function entriesIn(root: string, folder: string): Promise<{ path: string; entry: Dirent }[] | undefined> {
  const reading = readdir(join(root, folder), { withFileTypes: true }).catch(ifMissing<Dirent[]>([]))
  const entries = await reading.catch(ifUnreadable(undefined))
  return entries
    ?.sort((a, b) => (a.name < b.name ? -1 : 1))
    .map((entry) => ({ path: folder ? `${folder}/${entry.name}` : entry.name, entry }))
}

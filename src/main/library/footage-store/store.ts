import type { Dirent } from "node:fs"
import { lstat, readdir } from "node:fs/promises"
import { extname, join } from "node:path"
import type { FileVersion } from "../../files/content/file-version"
import { ifUnreadable, ifUnusable } from "../../files/if-missing"
import { makeFolder } from "../../files/paths"
import { ownFile, ownFolder, readOwn } from "../../files/project/own-files"
import { writeFileAtomic } from "../../files/writing/write-file"
import { contentId, sameBytes, wholeId } from "./content-id"

// Every clip, picture and sound that a project has used, each kept once under its content id. Nothing here is ever
// changed, replaced or removed, so whatever a version names can still be played.

const README = `This folder holds the project's footage: every clip, image and sound the project has used,
named after the original file plus its content id. Files in assets/ are links to these.

Pelmor never deletes or overwrites a file here, so every saved version of the project can still
play. Do not delete this folder: it is not a cache (.pelmor/cache/ is the only disposable part).
`

/** What most disks take. */
const NAME_BYTES_MAX = 255

const STORE = join(".pelmor", "media")

export function storeDir(dir: string): string {
  return join(dir, STORE)
}

export function storeName(name: string, id: string): string {
  const extension = extname(name)
  const ending = `.${id}${extension}`
  let stem = name.slice(0, name.length - extension.length)
  while (Buffer.byteLength(stem + ending) > NAME_BYTES_MAX) stem = [...stem].slice(0, -1).join("")
  return stem + ending
}

/** The content id in the name of a stored file, or in the text of a link to one. */
export function idOfStoreName(name: string): string | null {
  return /\.([0-9a-f]{16})(\.[^./\\]*)?$/.exec(name)?.[1] ?? null
}

/** The full paths of the stored files by their content ids. A link that somebody put there is none of them. */
export async function storedFiles(dir: string): Promise<Map<string, string>> {
  const files = new Map<string, string>()
  const entries = await ownFolder(dir, STORE)
    .then((folder) => readdir(folder, { withFileTypes: true }))
    .catch(ifUnusable<Dirent[]>([]))
  for (const entry of entries) {
    const id = idOfStoreName(entry.name)
    if (id && entry.isFile() && !files.has(id)) files.set(id, join(storeDir(dir), entry.name))
  }
  return files
}

/**
 * The id by which a store knows a file's bytes, or would know them, and the stored file that holds them. Where other
 * bytes have the file's content id, all of its own name it.
 */
export async function idInStore(
  stored: ReadonlyMap<string, string>,
  file: FileVersion,
): Promise<{ id: string; twin?: string }> {
  for (const idOf of [contentId, wholeId]) {
    const id = await idOf(file)
    const twin = stored.get(id)
    if (!twin) return { id }
    if (await sameBytes(twin, file.path)) return { id, twin }
  }
  throw new Error(`other bytes are stored under both ids of ${file.path}`)
}

export async function storeSize(dir: string): Promise<number> {
  const paths = [...(await storedFiles(dir)).values()]
  const sizes = await Promise.all(paths.map((path) => lstat(path).then(({ size }) => size, ifUnreadable(0))))
  return sizes.reduce((sum, size) => sum + size, 0)
}

export async function prepareStore(dir: string): Promise<void> {
  const readme = join(STORE, "README.txt")
  await makeFolder(await ownFolder(dir, STORE))
  if ((await readOwn(dir, readme)) !== README) await writeFileAtomic(await ownFile(dir, readme), README)
}

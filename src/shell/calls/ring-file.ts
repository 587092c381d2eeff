import { type FileHandle, open, readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { RING_BYTES, type RingFile } from "./ring"

/**
 * Opens the file that a page wrote into its private file system. The browser keeps such files in its profile folder
 * under names of its own, so the page writes a mark at the start and tells it to us.
 */
export async function openMarkedFile(profile: string, mark: Buffer): Promise<FileHandle | undefined> {
  const folder = join(profile, "Default", "File System")
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  for (const entry of entries) {
    if (!entry.isFile()) continue
    const file = await openIfMarked(join(entry.parentPath, entry.name), mark).catch(() => undefined)
    if (file) return file
  }
}

async function openIfMarked(path: string, mark: Buffer): Promise<FileHandle | undefined> {
  if ((await stat(path)).size !== RING_BYTES) return
  const file = await open(path, "r+")
  const { buffer } = await file.read(Buffer.alloc(mark.length), 0, mark.length, 0)
  if (buffer.equals(mark)) return file
  await file.close()
}

export function ringFile(file: FileHandle): RingFile {
  return {
    read: (into, at) => file.read(into, 0, into.length, at),
    write: (from, at) => file.write(from, 0, from.length, at),
  }
}

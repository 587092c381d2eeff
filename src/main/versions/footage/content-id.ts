import { createHash } from "node:crypto"
import { type FileHandle, open } from "node:fs/promises"

// What names a file's bytes wherever they lie. Of a long film only three pieces are read.

const MIB = 1024 * 1024

export interface FileStamp {
  source: string
  size: number
  /** Milliseconds, with their fraction. */
  mtime: number
}

const ids = new Map<string, Promise<string>>()

export function contentId({ source, size, mtime }: FileStamp): Promise<string> {
  const key = `${source}:${size}:${mtime}`
  let id = ids.get(key)
  if (!id) {
    id = hash(source, size)
    ids.set(key, id)
    id.catch(() => ids.delete(key))
  }
  return id
}

async function hash(source: string, size: number): Promise<string> {
  const hash = createHash("sha256").update(`${size}\n`)
  const file = await open(source)
  try {
    if (size <= 3 * MIB) hash.update(await range(file, 0, size))
    else {
      for (const at of [0, Math.floor(size / 2 - MIB / 2), size - MIB]) hash.update(await range(file, at, MIB))
    }
  } finally {
    await file.close()
  }
  return hash.digest("hex").slice(0, 16)
}

/** Zeros stand for bytes that are no longer there. */
async function range(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer } = await file.read(Buffer.alloc(length), { position })
  return buffer
}

import { createHash, type Hash } from "node:crypto"
import { createReadStream } from "node:fs"
import { type FileHandle, open, realpath } from "node:fs/promises"
import { pipeline } from "node:stream/promises"
import { remember } from "../../../shared/remember"
import { type FileVersion, fileVersion } from "../../files/content/file-version"
import { sameFile } from "../../files/paths"

// What names a file's bytes wherever they lie. Of a long film only three pieces are read, so two takes that differ
// elsewhere share their id: before one is taken for the other, their bytes are compared.

const MIB = 1024 * 1024

export const contentId = remember(({ path, size }: FileVersion) => hash(path, size), { most: 100_000 })

/** Whether two files hold the same bytes, links followed. */
export async function sameContent(a: string, b: string): Promise<boolean> {
  if (await sameFile(await realpath(a), await realpath(b))) return true
  const [id, other] = await Promise.all([a, b].map(async (path) => contentId(await fileVersion(path))))
  return id === other && sameBytes(a, b)
}

/** Reads both files until they differ. */
export async function sameBytes(a: string, b: string): Promise<boolean> {
  const [one, other] = await Promise.all([open(a), open(b)])
  try {
    const { size } = await one.stat()
    if (size !== (await other.stat()).size) return false
    const buffers = [Buffer.allocUnsafe(MIB), Buffer.allocUnsafe(MIB)] as const
    for (let position = 0; position < size; ) {
      const reads = await Promise.all([one.read(buffers[0], { position }), other.read(buffers[1], { position })])
      const [read, alike] = reads.map(({ bytesRead }) => bytesRead) as [number, number]
      if (read === 0 || read !== alike || buffers[0].compare(buffers[1], 0, read, 0, read) !== 0) return false
      position += read
    }
    return true
  } finally {
    await Promise.all([one.close(), other.close()])
  }
}

/** Names a file by all its bytes, for one whose content id other bytes have already. */
export async function wholeId({ path, size }: FileVersion): Promise<string> {
  const hash = createHash("sha256").update(`whole ${size}\n`)
  await pipeline(createReadStream(path, { highWaterMark: MIB }), hash)
  return shown(hash)
}

async function hash(path: string, size: number): Promise<string> {
  const hash = createHash("sha256").update(`${size}\n`)
  const file = await open(path)
  try {
    if (size <= 3 * MIB) hash.update(await range(file, 0, size))
    else {
      for (const at of [0, Math.floor(size / 2 - MIB / 2), size - MIB]) hash.update(await range(file, at, MIB))
    }
  } finally {
    await file.close()
  }
  return shown(hash)
}

function shown(hash: Hash): string {
  return hash.digest("hex").slice(0, 16)
}

/** Zeros stand for bytes that are no longer there. */
async function range(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer } = await file.read(Buffer.alloc(length), { position })
  return buffer
}

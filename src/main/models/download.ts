import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"
import { open, rm } from "node:fs/promises"
import { about } from "../files/disk-errors"
import type { ModelFile } from "./manifests"
import { fileSize } from "./status"

/**
 * Downloads a file, and goes on with what `dest` already holds of it. `onBytes` hears of each piece, and of what was
 * there before as one. What doesn't match goes; what broke off stays for the next try.
 */
export async function downloadFile(
  { name, url, bytes, sha256 }: ModelFile,
  dest: string,
  onBytes: (count: number) => void,
  signal?: AbortSignal,
): Promise<void> {
  const have = await fileSize(dest)
  const hash = createHash("sha256")
  let received = 0
  const count = (length: number) => {
    received += length
    onBytes(length)
  }
  const rest = have > 0 && have < bytes ? await restOf(url, have, signal) : undefined
  if (rest) {
    for await (const chunk of createReadStream(dest, { signal })) hash.update(chunk)
    count(have)
  }
  const body = rest ?? (await wholeOf(name, url, signal))
  const file = await open(dest, rest ? "a" : "w")
  try {
    for await (const chunk of body) {
      await file.appendFile(chunk)
      hash.update(chunk)
      count(chunk.length)
      // Leaving the loop hangs up.
      if (received > bytes) break
    }
    // It is moved into place next, and a power cut must not leave it there without its bytes.
    await file.sync()
  } catch (error) {
    throw about(dest, brokenOff(name, error))
  } finally {
    await file.close()
  }
  if (received !== bytes) {
    if (received > bytes) await rm(dest)
    throw new Error(`Download of ${name} has ${received} bytes; expected ${bytes}.`)
  }
  if (sha256 && hash.digest("hex") !== sha256) {
    await rm(dest)
    throw new Error(`Download of ${name} failed its checksum.`)
  }
}

/** What a server sends of a file from a byte on; nothing from one that can't, or that has another part to give. */
async function restOf(url: string, from: number, signal?: AbortSignal) {
  const reply = await fetch(url, { headers: { range: `bytes=${from}-` }, signal })
  const range = reply.headers.get("content-range")
  if (reply.status === 206 && reply.body && (!range || range.startsWith(`bytes ${from}-`))) return reply.body
  await reply.body?.cancel()
  return undefined
}

async function wholeOf(name: string, url: string, signal?: AbortSignal) {
  const reply = await fetch(url, { signal }).catch((error) => {
    throw brokenOff(name, error)
  })
  if (reply.ok && reply.body) return reply.body
  await reply.body?.cancel()
  throw new Error(`Download of ${name} failed: HTTP ${reply.status}.`)
}

/** The network says "fetch failed" or "terminated", and keeps why to itself. */
export function brokenOff(name: string, error: unknown): unknown {
  const cause = error instanceof TypeError && (error.cause as Error | undefined)
  return cause ? new Error(`Download of ${name} broke off: ${cause.message || error.message}.`, { cause }) : error
}

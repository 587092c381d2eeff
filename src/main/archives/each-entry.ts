import { createReadStream } from "node:fs"
import { rm } from "node:fs/promises"
import { pipeline } from "node:stream/promises"
import { createGunzip } from "node:zlib"
import { extract } from "tar-stream"
import { isBuilt, runThread } from "../processes/run-thread"
import { WorkProcess } from "../processes/work-process"
import type { UnbzipWork } from "./unbzip-thread"

export interface Entry {
  path: string
  /** "file", "directory", or what else an archive can hold: "symlink", "link", "character-device" … */
  type: string
  /** In bytes. There is never more content than that. */
  size: number
  content: AsyncIterable<Uint8Array>
}

type Take = (entry: Entry) => void | Promise<void>

/**
 * Hands over what a `.tar`, `.tar.gz` or `.tar.bz2` holds, one after another; what is not read of one is passed over.
 * Ends with whatever `take` throws.
 */
export async function eachEntry(archive: string, take: Take, signal?: AbortSignal): Promise<void> {
  if (!archive.endsWith(".bz2")) return eachEntryOfTar(archive, take, signal)
  const tar = archive.slice(0, -".bz2".length)
  try {
    await unbzip(archive, tar, signal)
    await eachEntryOfTar(tar, take, signal)
  } finally {
    await rm(tar, { force: true })
  }
}

async function eachEntryOfTar(archive: string, take: Take, signal?: AbortSignal): Promise<void> {
  const entries = extract()
  const unpacking = archive.endsWith(".gz") ? [createGunzip()] : []
  const read = pipeline([createReadStream(archive), ...unpacking, entries], { signal })
  // The loop fails for the same reason.
  read.catch(() => {})
  for await (const entry of entries) {
    const { name: path, type, size = 0 } = entry.header
    await take({ path, type: type ?? "file", size, content: entry as AsyncIterable<Uint8Array> })
    entry.resume()
  }
  await read
}

/** It takes the processor for a minute, so a thread does it. */
async function unbzip(from: string, to: string, signal?: AbortSignal): Promise<void> {
  if (!isBuilt) return (await import("./unbzip")).unbzip({ from, to })
  const script = new URL("unbzip-thread.js", import.meta.url)
  const unpacking = new WorkProcess<UnbzipWork>({ name: "Unpacking", start: (listener) => runThread(script, listener) })
  try {
    await unpacking.call("unbzip", { from, to }, { signal })
  } finally {
    unpacking.stop()
  }
}

import { readFile, stat } from "node:fs/promises"
import { basename } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { Failure } from "../../../shared/failure"
import { ifMissing } from "../if-missing"

/** A file that has been empty for longer is meant to be. */
const EMPTY_MS = 200

/** Many programs empty a file before they write its new text: such a file is read once that is there. */
export async function readSaved(path: string): Promise<Buffer> {
  for (;;) {
    const bytes = await readFile(path)
    if (bytes.length > 0 || Math.abs(Date.now() - (await stat(path)).mtimeMs) > EMPTY_MS) return bytes
    await sleep(EMPTY_MS / 20)
  }
}

/** Reads a text that will be written back; null for no file. */
export async function readForWriting(path: string): Promise<string | null> {
  const bytes = await readSaved(path).catch(ifMissing(null))
  const text = bytes && utf8(bytes)
  if (bytes && text === null) {
    const why = "is in another encoding, and letters would be lost. Save it as UTF-8 in the program that wrote it."
    throw new Failure("unsupported", `${basename(path)} ${why}`)
  }
  return text
}

/** Null for bytes that are no text. A byte order mark stays: texts are compared with what is on disk. */
export function utf8(bytes: Uint8Array): string | null {
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    return null
  }
}

import { readFileSync } from "node:fs"
import { resolve } from "node:path"
import { sha1 } from "../files/content/sums"

export interface DigestJob {
  folder: string
  /** By path, relative to the folder or full. */
  digests: Record<string, string>
}

/** The files that are others on disk by now, or gone. */
export function changedFiles({ folder, digests }: DigestJob): string[] {
  return Object.keys(digests).filter((file) => isChanged(resolve(folder, file), digests[file]!))
}

/** A digest is of the bytes, or of the text that was read from them. */
function isChanged(path: string, digest: string): boolean {
  try {
    const bytes = readFileSync(path)
    return sha1(bytes) !== digest && sha1(bytes.toString()) !== digest
    // biome-ignore lint/plugin: what can't be read may have changed, and the build says why
  } catch {
    return true
  }
}

import type { Stats } from "node:fs"
import { stat } from "node:fs/promises"

/** A file as it is now. Another file in its place, and other bytes in it, have another version. */
export interface FileVersion {
  path: string
  version: string
}

export async function fileVersion(path: string): Promise<FileVersion> {
  return { path, version: versionOf(await stat(path)) }
}

/** Size and time alone can be those of another take: copies keep them, and some disks count in steps of two seconds. */
export function versionOf({ ino, size, mtimeMs, ctimeMs }: Stats): string {
  return [ino, size, mtimeMs, ctimeMs].join(":")
}

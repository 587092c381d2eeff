import type { BigIntStats, Stats } from "node:fs"
import { lstat, stat } from "node:fs/promises"

/** A file as it is now. Another file in its place, and other bytes in it, have another version. */
export interface FileVersion {
  path: string
  size: number
  version: string
}

export async function fileVersion(path: string, known?: Stats): Promise<FileVersion> {
  const found = known ?? (await stat(path))
  return { path, size: found.size, version: versionOf(found) }
}

/** Size and time alone can be those of another take: copies keep them, and some disks count in steps of two seconds. */
export function versionOf({ ino, size, mtimeMs, ctimeMs }: Stats): string {
  return [ino, size, mtimeMs, ctimeMs].join(":")
}

/**
 * Tells what stands at a path, whatever is written into it: the entry itself, and the file that a link leads to. Saving a
 * version puts a link in the place of a file, and the file of a link may be rendered anew: it stays the same to people.
 */
export async function standingAt(path: string): Promise<readonly string[]> {
  const looks = [lstat, stat].map((look) => look(path, { bigint: true }).then(identityOf, () => []))
  return (await Promise.all(looks)).flat()
}

/** A file that is made next may get the number of one that has gone, but never its first moment. */
const identityOf = ({ dev, ino, birthtimeNs }: BigIntStats) => [dev, ino, birthtimeNs].join(":")

/** Whether that still stands there. */
export async function stillStands(path: string, seen: readonly string[]): Promise<boolean> {
  return (await standingAt(path)).some((thing) => seen.includes(thing))
}

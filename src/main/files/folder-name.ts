import { join } from "node:path"
import { beginningOf } from "../../shared/beginning"
import { exists } from "./paths"

/** Disks take 255 bytes. What is left is for the number or the words that are put behind it. */
const NAME_BYTES = 180

/** The folder that a name given by a person becomes: what no file system accepts turns into a hyphen. */
export function folderName(name: string): string {
  const safe = beginningOf(name.trim().replace(/[/\\:*?"<>|]+/g, "-"), NAME_BYTES, Buffer.byteLength).replace(
    /[. ]+$/,
    "",
  )
  return safe || "Untitled"
}

/** The name that a package.json may hold. */
export function packageName(folder: string): string {
  return folder.toLowerCase().replace(/[^a-z0-9\-_.]+/g, "-")
}

/** The first of "name", "name 2", "name 3" and so on that is free in a folder. */
export async function freeFolder(
  parent: string,
  name: string,
  isTaken: (path: string) => boolean = () => false,
): Promise<string> {
  for (let count = 1; ; count++) {
    const path = join(parent, count === 1 ? name : `${name} ${count}`)
    if (!isTaken(path) && !(await exists(path))) return path
  }
}

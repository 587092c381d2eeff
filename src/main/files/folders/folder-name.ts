import { join } from "node:path"
import { fileNamePart } from "../../../shared/export/file-name"
import { exists } from "../paths"

/** The folder that a name given by a person becomes: what no file system accepts turns into a hyphen. */
export function folderName(name: string): string {
  const safe = fileNamePart(name.trim()).replace(/[. ]+$/, "")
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

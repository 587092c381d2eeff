import { lstat, realpath, stat } from "node:fs/promises"
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from "node:path"

// What is at a path, and where that really is.

/** Whether something is at the path, links followed. */
export function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false,
  )
}

/** Whether two paths name one entry: on a disk that ignores case, `Logo.png` and `logo.png` do. */
export async function sameFile(a: string, b: string): Promise<boolean> {
  try {
    const [one, other] = await Promise.all([lstat(a, { bigint: true }), lstat(b, { bigint: true })])
    return one.dev === other.dev && one.ino === other.ino
  } catch {
    return false
  }
}

/** Whether a path lies in a folder, or is that folder, once the links on the way to it are followed. */
export async function insideRoot(root: string, path: string): Promise<boolean> {
  const [folder, target] = [resolve(root), resolve(path)]
  if (target === folder) return true
  const way = relative(await realFolder(folder), join(await realFolder(dirname(target)), basename(target)))
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** Where a folder really is; one that does not exist yet lies where its nearest existing parent is. */
async function realFolder(folder: string): Promise<string> {
  try {
    return await realpath(folder)
  } catch {
    const parent = dirname(folder)
    return parent === folder ? folder : join(await realFolder(parent), basename(folder))
  }
}

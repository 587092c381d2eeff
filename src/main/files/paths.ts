import { realpathSync } from "node:fs"
import { lstat, mkdir, readlink, realpath, stat } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, dirname, isAbsolute, join, normalize, relative, resolve, sep } from "node:path"
import { Failure } from "../../shared/failure"
import { ifMissing, ifUnreadable } from "./if-missing"

// What is at a path, and where that really is.

/** The folders of projects. One that is not there was moved or is away: what landed in a new one would be lost. */
const homes = new Set<string>()

/** Leaves the making of a project's folder to those who open or create one. */
export function guardHome(path: string): void {
  homes.add(resolve(path))
}

/** Makes the folder of a new project or workspace. */
export async function makeHome(path: string): Promise<void> {
  await makeFolder(dirname(path))
  await makeOne(path)
}

/** Makes a folder, and those that hold it. Node's own way never ends below `/proc`, where no folder can be made. */
export async function makeFolder(path: string): Promise<void> {
  if (await isFolder(path)) return
  if (homes.has(resolve(path))) {
    const missing = `The project folder ${path} is missing (moved or deleted)`
    throw new Failure("not-found", `${missing}; open the project again from where it is now.`)
  }
  const holder = dirname(path)
  if (holder !== path) await makeFolder(holder)
  await makeOne(path)
}

async function makeOne(path: string): Promise<void> {
  try {
    await mkdir(path)
  } catch (error) {
    // Another may have made it meanwhile.
    if (!(await isFolder(path))) throw error
  }
}

async function isFolder(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isDirectory()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return false
    throw error
  }
}

/** A path as people write it, where "~" stands for their own folder. */
export function fromHome(path: string): string {
  return /^~[\\/]/.test(path) ? join(homedir(), path.slice(2)) : path
}

/** Whether something is at the path, links followed. Fails where the disk doesn't tell. */
export function exists(path: string): Promise<boolean> {
  return stat(path).then(() => true, ifMissing(false))
}

/** Whether a name is given to something, also to a link that leads nowhere. Fails where the disk doesn't tell. */
export function isTaken(path: string): Promise<boolean> {
  return lstat(path).then(() => true, ifMissing(false))
}

/** What a link says, as it is written; nothing for what is no link. */
export async function linkText(path: string): Promise<string | undefined> {
  try {
    return await readlink(path)
  } catch (error) {
    // So the system says of what is there and no link; Windows has no word for it.
    if (["EINVAL", "UNKNOWN"].includes((error as NodeJS.ErrnoException).code ?? "")) return undefined
    return ifMissing(undefined)(error)
  }
}

/** Whether two paths surely name one entry: on a disk that ignores case, `Logo.png` and `logo.png` do. */
export async function sameFile(a: string, b: string): Promise<boolean> {
  try {
    const [one, other] = await Promise.all([lstat(a, { bigint: true }), lstat(b, { bigint: true })])
    return one.dev === other.dev && one.ino === other.ino
  } catch (error) {
    return ifUnreadable(false)(error)
  }
}

/** Whether two paths surely lead to one file or folder. */
export async function leadToOne(a: string, b: string): Promise<boolean> {
  try {
    return await sameFile(await realpath(a), await realpath(b))
  } catch (error) {
    return ifUnreadable(false)(error)
  }
}

/** Whether a path lies in a folder, or is that folder, once the links on the way to it are followed. */
export async function insideRoot(root: string, path: string): Promise<boolean> {
  const [folder, target] = [resolve(root), resolve(path)]
  if (target === folder) return true
  return isBelow(await realFolder(folder), join(await realFolder(dirname(target)), basename(target)))
}

/** Whether a path is the folder or lies in it, as the two are written. */
export function isBelow(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** The way from a folder to what lies in it, with forward slashes; nothing for what lies elsewhere. */
export const pathWithin = (folder: string, path: string): string | undefined =>
  isBelow(folder, path) ? relative(folder, path).split(sep).join("/") : undefined

/** Where a folder really is; one that does not exist yet lies where its nearest existing parent is. */
export async function realFolder(folder: string): Promise<string> {
  try {
    return await realpath(folder)
  } catch (error) {
    const parent = dirname(ifUnreadable(folder)(error))
    return parent === folder ? folder : join(await realFolder(parent), basename(folder))
  }
}

/** The same for whoever can't wait, as something else would happen meanwhile. */
export function realFolderNow(folder: string): string {
  try {
    return realpathSync(folder)
  } catch (error) {
    const parent = dirname(ifUnreadable(folder)(error))
    return parent === folder ? folder : join(realFolderNow(parent), basename(folder))
  }
}

/** The path as it is after its folder `from` moved to `to`; any other path stays as it was given. */
export function rebase(path: string, from: string, to: string): string {
  const [place, old] = [normalize(path), normalize(from)]
  if (place === old) return normalize(to)
  return place.startsWith(old + sep) ? join(to, place.slice(old.length)) : path
}

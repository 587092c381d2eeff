import { existsSync, statSync } from "node:fs"
import { dirname, join, relative, sep } from "node:path"
import { isBelow } from "../files/paths"

// What a project may read as it is built. Its code can come from anywhere, and what it reads it can show and send.

/** Where a project's imports may lead, with links resolved. */
export interface Reach {
  root: string
  /** The workspace's folder, where the project lies in it: its films share code and data. */
  workspace?: string
}

/** A text of which elements are made takes the compiler a hundred times as long as a picture or data. */
const SOURCE_MAX = 16 * 1024 * 1024
const FILE_MAX = 128 * 1024 * 1024

const PROJECT_DATA = ".pelmor"

const PACKAGES = `${sep}node_modules${sep}`

/** Whether a path leads through a folder of packages. */
export const isInPackage = (path: string) => path.includes(PACKAGES)

/** Whether a file that is none of the project's own may go into its bundle, by where it really is. */
export function isWithinReach(path: string, { root, workspace }: Reach): boolean {
  const isShared = (place: string) =>
    workspace !== undefined &&
    isBelow(workspace, place) &&
    !isHidden(relative(workspace, place)) &&
    !isInProject(place, workspace)
  if (!isInPackage(path)) return isShared(path)
  const installed = path.slice(0, path.indexOf(PACKAGES) + PACKAGES.length - 1)
  const holder = dirname(installed)
  // Package managers keep the packages themselves in hidden folders between the two.
  const inPackage = path.slice(path.lastIndexOf(PACKAGES) + PACKAGES.length)
  return !isHidden(inPackage) && (isBelow(holder, root) || isBelow(root, holder) || isShared(installed))
}

/** Whether a file of the workspace's folder belongs to one of its films: each has the app's own folder in it. */
function isInProject(path: string, workspace: string): boolean {
  const folder = dirname(path)
  if (!isBelow(workspace, folder) || folder === workspace) return false
  return existsSync(join(folder, PROJECT_DATA)) || isInProject(folder, workspace)
}

const isHidden = (path: string) => path.split(sep).some((name) => name.startsWith("."))

/** Whoever opens a pipe or a device may wait for ever, and a file can be larger than there is memory. */
export function requireOrdinary(path: string, isSource: boolean): void {
  const found = statSync(path)
  if (!found.isFile()) throw new Error(`${path} is no ordinary file`)
  if (found.size > (isSource ? SOURCE_MAX : FILE_MAX))
    throw new Error(`${path} is far too large to be built into a film`)
}

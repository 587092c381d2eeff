import { relative, sep } from "node:path"
import { isBelow } from "../files/paths"

// What a project may read as it is built. Its code can come from anywhere, and what it reads it can show and send.

/** Where a project's imports may lead, with links resolved. */
export interface Reach {
  root: string
  /** The workspace's folder, where the project lies in it: its films share code and data. */
  workspace?: string
}

const PACKAGES = `${sep}node_modules${sep}`

/** Whether a path leads through a folder of packages. */
export const isInPackage = (path: string) => path.includes(PACKAGES)

/** Whether a file that is none of the project's own may go into its bundle, by where it really is. */
export function isWithinReach(path: string, { root, workspace }: Reach): boolean {
  const isShared = (place: string) =>
    workspace !== undefined && isBelow(workspace, place) && !isHidden(relative(workspace, place))
  if (!isInPackage(path)) return isShared(path)
  const holder = path.slice(0, path.indexOf(PACKAGES) + 1)
  // Package managers keep the packages themselves in hidden folders between the two.
  const inPackage = path.slice(path.lastIndexOf(PACKAGES) + PACKAGES.length)
  return !isHidden(inPackage) && (isBelow(holder, root) || isBelow(root, holder) || isShared(holder))
}

const isHidden = (path: string) => path.split(sep).some((name) => name.startsWith("."))

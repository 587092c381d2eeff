import { readlink, realpath } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, dirname, isAbsolute, join, normalize, sep } from "node:path"
import { ifUnreadable } from "../../files/if-missing"
import { isBelow } from "../../files/paths"

// Where a path that an agent wrote down really leads.

/** How commands write the home folder. */
export const HOME = /^(~|\$HOME|\$\{HOME\})(?=$|[\\/])/
const LINKS_MAX = 40

/** Nobody's data. */
const DEVICE_FILE = /^\/dev\/(null|zero|stdin|stdout|stderr|tty|random|urandom|fd\/\d+)$/

export const isDeviceFile = (path: string) => DEVICE_FILE.test(path)

/** Both absolute and without `..`; on most disks of macOS and Windows letters differ only in their look. */
export function isWithin(root: string, path: string): boolean {
  const [holder, held] = process.platform === "linux" ? [root, path] : [root.toLowerCase(), path.toLowerCase()]
  return isBelow(holder, held)
}

/**
 * The real places that a path may mean. They differ where `..` follows a link: programs take it away as written, the
 * system goes up from where the link led.
 */
export async function placesOf(path: string, cwd: string, home = homedir()): Promise<string[]> {
  const known = path.replace(HOME, () => home)
  const written = isAbsolute(known) ? known : cwd + sep + known
  const places = new Set([await realPath(written), await realPath(normalize(written))])
  return [...places]
}

/** Follows every link on the way, also to what does not exist yet: a new file is where its folder is. Never fails. */
export async function realPath(path: string, links = LINKS_MAX): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    const holder = dirname(ifUnreadable(path)(error))
    if (holder === path) return path
    const folder = await realPath(holder, links)
    const place = join(folder, basename(path))
    const target = links > 0 ? await readlink(place).catch(ifUnreadable(undefined)) : undefined
    if (target === undefined) return place
    return realPath(isAbsolute(target) ? target : folder + sep + target, links - 1)
  }
}

/** The home folder as real paths have it. */
export const realHome = () => realPath(homedir())

/** A path for a person, the home folder written short. */
export function shown(path: string, home = homedir()): string {
  if (path === home) return "~"
  return isWithin(home, path) ? `~${path.slice(home.length)}` : path
}

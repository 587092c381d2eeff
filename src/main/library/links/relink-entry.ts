import { lstat } from "node:fs/promises"
import { join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { ifMissing } from "../../files/if-missing"
import { makeFolder, sameFile } from "../../files/paths"
import { replaceLink } from "./place-link"

/**
 * Points the link through which a library path is reached at another place: the entry itself, or a linked folder that it
 * lies in. Gives the library path of that link.
 */
export async function relinkEntry(dir: string, path: string, target: string): Promise<string> {
  const names = path.split("/")
  for (let depth = 1; depth <= names.length; depth++) {
    const [link, below] = [names.slice(0, depth).join("/"), names.slice(depth).join("/")]
    const entry = join(dir, "assets", link)
    const here = await lstat(entry).catch(ifMissing(undefined))
    if (!here && below) await makeFolder(entry)
    if (below && !here?.isSymbolicLink()) continue
    if (here && !here.isSymbolicLink()) {
      throw invalidInput(
        `${path} is kept inside the project, so there is nothing to relink. Replace the file in the assets folder instead.`,
      )
    }
    const place = below ? folderAbove(target, below) : target
    if (!place) {
      throw invalidInput(
        `${path} lies in the linked folder ${link}. Pick the file in that folder's new place, where it is still ${below}.`,
      )
    }
    if (await sameFile(entry, place)) {
      throw invalidInput(`${target} is the library's own link to the file. Pick the file where it is now.`)
    }
    await replaceLink(entry, place)
    return link
  }
  return path
}

/** The folder in which a target lies under this path. */
function folderAbove(target: string, below: string): string | undefined {
  const way = `/${below}`
  return target.replaceAll("\\", "/").endsWith(way) ? target.slice(0, -way.length) : undefined
}

import { basename, dirname, join, resolve } from "node:path"
import { isInUse } from "../files/folders/in-use"
import { exists, sameFile } from "../files/paths"
import { serial } from "../files/serial"

export interface FolderRenamed {
  folderRenamed: boolean
  /** Why the folder keeps its name. */
  folderNote?: string
}

/**
 * Gives a project's folder another name where the app chose its place, directly in one of these folders. An export reads
 * its footage there until the end, and writes there.
 */
export async function renameFolder(
  dir: string,
  wanted: string,
  { places, isExported }: { places: readonly string[]; isExported: () => boolean },
  move: (to: string) => Promise<void>,
): Promise<FolderRenamed> {
  const keeps = (why: string) => ({
    folderRenamed: false,
    folderNote: `The folder keeps its name, ${basename(dir)}${why}`,
  })
  if (!places.includes(dirname(dir))) return keeps(", because you chose where it lives.")
  if (basename(dir) === wanted) return { folderRenamed: true }
  const busy = () =>
    isExported() ? ", while the project is being exported." : isInUse(dir) && ", while something is being made in it."
  const target = join(dirname(dir), wanted)
  // On a disk that ignores case, a name that changes only its case finds its own folder there.
  if ((await exists(target)) && !(await sameFile(dir, target))) {
    return keeps(`: there is already a folder called ${wanted}.`)
  }
  try {
    // It may take a while until everybody has written what they had to, and something may have begun by then.
    const why = await inEveryTurn(dir, async () => busy() || move(target))
    return why ? keeps(why) : { folderRenamed: true }
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    return keeps(`: it could not be renamed (${code ?? message}).`)
  }
}

/** Waits for everybody who writes in a project folder: a write in flight would make the old folder again. */
export function inEveryTurn<T>(dir: string, work: () => Promise<T>): Promise<T> {
  // Saving a version comes first: it takes the others itself.
  const turns = [`${dir}#versions`, `${dir}#history`, dir, `${dir}#assets`, `pkg#${resolve(dir)}`]
  return turns.reduceRight<() => Promise<T>>((inner, key) => () => serial(key, inner), work)()
}

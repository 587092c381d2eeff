import { realpath } from "node:fs/promises"
import { dirname, isAbsolute, join } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import type { LibraryScope } from "../../shared/media/src-name"
import { ifUnreadable } from "../files/if-missing"
import { insideRoot, isTaken } from "../files/paths"

// Nothing that a library's address names may lie outside the library's folder, neither by ".." nor by a link.

/** A library's file that is not there now. */
export class OfflineSource extends Failure {
  constructor(
    message: string,
    /** Where it would be. */
    readonly path: string,
  ) {
    super("not-found", message)
  }
}

/** Checks the path of an address. One file has exactly one, so a search of the sources for it finds every use. */
export function libraryPath(scope: LibraryScope, path: string): string {
  const address = `${scope}:${path}`
  const refuse = (why: string) =>
    invalidInput(
      `${why}. Pass a path inside the library with "/" between folders, such as ${scope}:logos/mark.png; the workspace tool's assets action lists the files.`,
    )
  if (path === "") throw refuse(`"${address}" names no file`)
  if (path.includes("\\")) throw refuse(`${address} uses "\\"`)
  if (/^([/~]|[a-z]:)/i.test(path) || isAbsolute(path)) {
    throw refuse(`${address} is an absolute path, and a library address is relative to its folder`)
  }
  const segments = path.split("/")
  if (segments.includes("..")) throw refuse(`${address} leaves the library folder`)
  if (segments.includes("") || segments.includes(".")) throw refuse(`${address} has an empty or "." folder in it`)
  return path
}

/** Where the file of an address is, or would be, in the library's folder. */
export async function libraryFile(root: string, scope: LibraryScope, path: string): Promise<string> {
  const address = `${scope}:${path}`
  const file = join(root, ...libraryPath(scope, path).split("/"))
  const nearest = await nearestEntry(file, root)
  const real = await realpath(nearest).catch(ifUnreadable(undefined))
  if (!real) {
    if (nearest === root) return file
    throw new OfflineSource(`${address} is a link whose file has gone. Import the file again.`, file)
  }
  if (await insideRoot(root, real)) return file
  throw invalidInput(
    `${address} is a link to a file outside the library, which an address may not reach. Import the file instead, so the library keeps a copy.`,
  )
}

/** The first entry that is there on the way from a file up to the root. */
async function nearestEntry(file: string, root: string): Promise<string> {
  if (file === root) return root
  return (await isTaken(file)) ? file : nearestEntry(dirname(file), root)
}

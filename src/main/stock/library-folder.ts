import { isAbsolute, join } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { pathWithin } from "../files/paths"

/** Where a download goes, and what the library calls a file there. */
export interface Destination {
  folder: string
  /** Null outside of the library. */
  libraryPath(file: string): string | null
}

/** A folder of the project's library, by its path in there, or any other by its absolute path. */
export function destinationOf(folder: string | undefined, library: string | undefined, usual: string): Destination {
  if (!library && !(folder && isAbsolute(folder))) {
    throw new Failure("no-project", "Pass projectId to download into a project's library, or an absolute folder.")
  }
  const target = folder && isAbsolute(folder) ? folder : join(library!, folder ?? usual)
  const libraryPath = (file: string) => (library === undefined ? null : (pathWithin(library, file) ?? null))
  if (libraryPath(target) === null && folder && !isAbsolute(folder)) {
    throw invalidInput(`folder must stay inside the project's library: ${folder}`)
  }
  return { folder: target, libraryPath }
}

import { ifUnreadable } from "../../files/if-missing"
import { exists } from "../../files/paths"
import type { FolderGate, OutsideReach } from "./gate"

/** What systems say when a sandbox stops something. */
const REFUSAL = /operation not permitted|permission denied|read-only file system|EPERM|EACCES|EROFS/i
/** In a cage what is closed is not there. */
const MISSING = /no such file|ENOENT/i
const ABSOLUTE_PATH = /(?<=^|[\s'"`(=,])(?:\/(?!\/)|[A-Za-z]:\\)[^\s'"`:),]+/g

/** What a command was stopped from reaching, by what it printed. */
export async function refusedReaches(gate: FolderGate, output: string, cwd: string): Promise<OutsideReach[]> {
  const outside = (path: string, access: "read" | "write") => gate.outside([{ path, access }], cwd)
  const refused = pathsIn(output, REFUSAL).map(async (path) => {
    const reads = await outside(path, "read")
    // What may be read and was refused all the same must have been refused for writing.
    return reads.length > 0 ? reads : outside(path, "write")
  })
  const hidden = pathsIn(output, MISSING).map(async (path) =>
    (await exists(path).catch(ifUnreadable(false))) ? outside(path, "read") : [],
  )
  return (await Promise.all([...refused, ...hidden])).flat()
}

/** The absolute paths in the lines that say so. */
function pathsIn(output: string, saying: RegExp): string[] {
  const lines = output.split("\n").filter((line) => saying.test(line))
  const paths = lines.flatMap((line) => line.match(ABSOLUTE_PATH) ?? [])
  return [...new Set(paths.map((path) => path.replace(/[.;]+$/, "")))]
}

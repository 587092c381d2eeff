import type { FolderGate, OutsideReach, Reach } from "./gate"

/** What systems say when a sandbox stops something. */
const REFUSAL = /operation not permitted|permission denied|read-only file system|EPERM|EACCES|EROFS/i
const ABSOLUTE_PATH = /(?<=^|[\s'"`(=,])(?:\/(?!\/)|[A-Za-z]:\\)[^\s'"`:),]+/g

/** The absolute paths that a sandbox's refusal names in the output of a command. */
export function refusedPaths(output: string): string[] {
  const lines = output.split("\n").filter((line) => REFUSAL.test(line))
  const paths = lines.flatMap((line) => line.match(ABSOLUTE_PATH) ?? [])
  return [...new Set(paths.map((path) => path.replace(/[.;]+$/, "")))]
}
/** What a sandbox stopped a command from reaching, by the command's output. */
export async function refusedReaches(gate: FolderGate, output: string, cwd: string): Promise<OutsideReach[]> {
  const reaches = await Promise.all(
    refusedPaths(output).map(async (path) => {
      const outside = (access: Reach["access"]) => gate.outside([{ path, access }], cwd)
      const reads = await outside("read")
      // What may be read and was refused all the same must have been refused for writing.
      return reads.length > 0 ? reads : outside("write")
    }),
  )
  return reaches.flat()
}

/** What systems say when a sandbox stops something. */
const REFUSAL = /operation not permitted|permission denied|read-only file system|EPERM|EACCES|EROFS/i
const ABSOLUTE_PATH = /(?<=^|[\s'"`(=,])(?:\/(?!\/)|[A-Za-z]:\\)[^\s'"`:),]+/g

/** The absolute paths that a sandbox's refusal names in the output of a command. */
export function refusedPaths(output: string): string[] {
  const lines = output.split("\n").filter((line) => REFUSAL.test(line))
  const paths = lines.flatMap((line) => line.match(ABSOLUTE_PATH) ?? [])
  return [...new Set(paths.map((path) => path.replace(/[.;]+$/, "")))]
}

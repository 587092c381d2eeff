import { mountFolders, type Roots } from "./host-folders"

/** The folder rule for macOS. The last rule that matches wins: all is closed, then the allowed folders are opened again. */
export function seatbeltProfile({ write, read }: Roots, home: string, platform = process.platform): string {
  const subpaths = (folders: Iterable<string>) =>
    [...folders].map((folder) => `(subpath ${JSON.stringify(folder)})`).join(" ")
  const readable = new Set([...read, ...write])
  const lines = [
    "(version 1)",
    "(allow default)",
    '(deny file-write* (subpath "/"))',
    '(allow file-write* (subpath "/dev"))',
    // Names stay visible, so that paths resolve.
    `(deny file-read-data file-read-xattr ${subpaths([home, ...mountFolders(platform)])})`,
    ...(readable.size > 0 ? [`(allow file-read-data file-read-xattr ${subpaths(readable)})`] : []),
    ...(write.length > 0 ? [`(allow file-write* ${subpaths(new Set(write))})`] : []),
  ]
  return lines.map((line) => `${line}\n`).join("")
}

import { existsSync } from "node:fs"
import { mountFolders, type Roots } from "./host-folders"

// The folder rule in the words of the two sandboxes.

/** The last rule that matches wins: all is closed, then the allowed folders are opened again. */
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

export const OWN_PROCESSES = ["--unshare-pid", "--unshare-ipc", "--new-session"]

/** Closed folders get an empty one in their place, and the allowed ones are mounted back. */
export function bwrapArgs({ write, read }: Roots, home: string, platform = process.platform): string[] {
  const closed = [home, ...mountFolders(platform)].filter(existsSync)
  const opened = [
    ...read.map((folder) => ({ folder, bind: "--ro-bind-try" })),
    ...write.map((folder) => ({ folder, bind: "--bind-try" })),
  ]
  // Outer folders first: one that is only read stays so inside one that is written.
  const outerFirst = opened.toSorted((a, b) => a.folder.length - b.folder.length)
  return [
    ...["--die-with-parent", "--ro-bind", "/", "/", "--dev", "/dev", "--proc", "/proc"],
    // Other programs of the person are not there, neither to be ended nor to be read.
    ...OWN_PROCESSES,
    // It can't be written, so that a write there is refused and not lost.
    ...closed.flatMap((folder) => ["--perms", "0555", "--tmpfs", folder]),
    ...outerFirst.flatMap(({ folder, bind }) => [bind, folder, folder]),
  ]
}

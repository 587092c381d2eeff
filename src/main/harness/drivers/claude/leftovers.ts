import { lstat, readdir, rm, rmdir } from "node:fs/promises"
import { join } from "node:path"

// Where Claude Code's sandbox closes a name to commands, an empty file stands in the project as long as one runs. It takes
// them away itself, unless it is ended by force.

const CLOSED_NAMES = [
  ...[".bash_profile", ".bashrc", ".gitconfig", ".gitmodules", ".idea", ".mcp.json", ".profile", ".ripgreprc"],
  ...[".vscode", ".zprofile", ".zshrc"],
]
const SETTINGS = ".claude"

/** How many sessions are open in each folder. */
const open = new Map<string, number>()

/** Keeps what stands in the folder until the session there has ended, which the given function is told. */
export function keepClosedNames(folder: string): () => Promise<void> {
  open.set(folder, (open.get(folder) ?? 0) + 1)
  return async () => {
    open.set(folder, open.get(folder)! - 1)
    await sweepLeftovers(folder)
  }
}

/** Takes away what Claude Code left in a folder, unless a session is at work there. Whatever holds something stays. */
export async function sweepLeftovers(folder: string): Promise<void> {
  if (open.get(folder)) return
  const own = join(folder, SETTINGS)
  const inOwn = (await isFolder(own)) ? await readdir(own) : []
  const places = [...CLOSED_NAMES.map((name) => join(folder, name)), ...inOwn.map((name) => join(own, name))]
  await Promise.all(places.map(removeEmpty))
  await removeEmpty(own)
}

async function removeEmpty(path: string): Promise<void> {
  const found = await lstat(path).catch(() => undefined)
  const isPlaceholder = found?.isFile() && found.size === 0 && (found.mode & 0o222) === 0
  if (isPlaceholder) await rm(path, { force: true }).catch(() => {})
  // Only an empty one goes.
  if (found?.isDirectory()) await rmdir(path).catch(() => {})
}

const isFolder = (path: string) =>
  lstat(path).then(
    (found) => found.isDirectory(),
    () => false,
  )

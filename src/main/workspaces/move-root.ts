import { lstat, readdir, readlink, rename, rm, symlink } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, isAbsolute, join } from "node:path"
import { reasonOf } from "../../shared/text/plain-words"
import { walkFolder } from "../files/folders/walk-folder"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { exists, rebase } from "../files/paths"
import { MadeFiles } from "../files/project/made-files"
import { log } from "../log/log"
import { defaultRoot, type Registry } from "../registry/registry"
import { FIRST_WORKSPACE, holdsOnly, JUNK, sharedPaths, untouchedWorkspace, WORKSPACE_DATA } from "./workspace-files"

// The projects folder used to bear the product's former name. It is moved once, whole, by one rename.

const FORMER_NAME = "Halvern"

/** Media is linked into `assets`, and the library looks no deeper. */
const LINKS_DEPTH = 6

export interface MovedRoot {
  from: string
  to: string
}

/** Without a reason there was nothing to move. */
type WorkspaceMove = { moved: true } | { moved: false; reason?: string }

/** Moves a registry whose projects folder is the old default one; tells if it moved now. */
export async function moveOldDefaultRoot(registry: Registry): Promise<MovedRoot | null> {
  const from = join(homedir(), FORMER_NAME)
  const to = defaultRoot()
  if (registry.root !== from) return null
  const isThere = await exists(from).catch(ifUnreadable(undefined))
  // The next start looks again.
  if (isThere === undefined) return null
  const isGone = !isThere
  const move: WorkspaceMove = isGone
    ? { moved: false }
    : await moveWorkspace(
        from,
        to,
        registry.projects.map(({ dir }) => dir),
      )
  if (!move.moved && !isGone) {
    if (move.reason) {
      log("warn", `[projects] could not move the workspace ${from} to ${to}: ${move.reason}; trying again next start`)
    }
    return null
  }
  registry.root = to
  // The folder of a workspace is made again where it is missing, which must not be under the former name.
  for (const workspace of registry.workspaces) workspace.dir = rebase(workspace.dir, from, to)
  for (const project of registry.projects) {
    const place = rebase(project.dir, from, to)
    // Somebody else moved the old folder: what is not in the new one shows as missing rather than wrong.
    if (move.moved || (await exists(place).catch(ifUnreadable(false)))) project.dir = place
  }
  await registry.save()
  log("info", `[projects] ${isGone ? `the workspace ${from} is gone; using` : `moved the workspace ${from} to`} ${to}`)
  return move.moved ? { from, to } : null
}

/** Moves a projects folder with all that is in it, and links media again that was linked by its old path. */
export async function moveWorkspace(from: string, to: string, projects: readonly string[]): Promise<WorkspaceMove> {
  const folder = await lstat(from).catch(ifMissing(undefined))
  if (!folder?.isDirectory()) return { moved: false }

  let names: string[] | undefined
  try {
    names = await readdir(to)
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    if (code !== "ENOENT") return { moved: false, reason: `${to} cannot be read: ${message}` }
  }
  if (names && !(await givesWay(to, names))) return { moved: false, reason: `${to} already holds files` }

  const aside = names && `${to}.replaced-${Date.now()}`
  try {
    if (aside) await rename(to, aside)
    await rename(from, to)
  } catch (error) {
    if (aside) await rename(aside, to).catch(() => {})
    return { moved: false, reason: reasonOf(error) }
  }
  if (aside) await rm(aside, { recursive: true, force: true }).catch(() => {})
  for (const project of projects) {
    const place = rebase(project, from, to)
    if (place !== project) await linkAgain(join(place, "assets"), from, to)
  }
  return { moved: true }
}

/** Whether a folder holds only what any start of the app makes anew. */
async function givesWay(root: string, names: readonly string[]): Promise<boolean> {
  const shared = sharedPaths(root)
  for (const name of names) {
    if (JUNK.includes(name)) continue
    if (name === FIRST_WORKSPACE && (await untouchedWorkspace(join(root, name), name))) continue
    const isUnused =
      name === WORKSPACE_DATA &&
      (await holdsOnly(shared.data, [...JUNK, "library", "library.json", basename(shared.libraryMade), "assets"])) &&
      (await isAsInstalled(shared)) &&
      (!(await exists(shared.assets)) || (await holdsOnly(shared.assets, JUNK)))
    if (!isUnused) return false
  }
  return true
}

async function isAsInstalled({ library, libraryMade }: ReturnType<typeof sharedPaths>): Promise<boolean> {
  const { files } = await walkFolder(library)
  return new MadeFiles(libraryMade).has(...files.map((file) => join(library, file)))
}

async function linkAgain(folder: string, from: string, to: string, depth = 0): Promise<void> {
  if (depth > LINKS_DEPTH) return
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(ifUnreadable([]))) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await linkAgain(path, from, to, depth + 1)
    if (!entry.isSymbolicLink()) continue
    const target = await readlink(path).catch(ifUnreadable(""))
    const moved = isAbsolute(target) ? rebase(target, from, to) : target
    if (moved !== target) await replaceLink(path, moved)
  }
}

/** A link that cannot be made again keeps its old target. */
async function replaceLink(path: string, target: string): Promise<void> {
  const next = `${path}.relink`
  try {
    await symlink(target, next)
    await rename(next, path)
  } catch {
    await rm(next, { force: true }).catch(() => {})
  }
}

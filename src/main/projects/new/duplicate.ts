import { constants } from "node:fs"
import { cp, readlink, realpath, rename, rm, symlink } from "node:fs/promises"
import { basename, dirname, isAbsolute, join, normalize, relative } from "node:path"
import { Failure } from "../../../shared/failure"
import { JOURNAL } from "../../files/changes/journal"
import { freeFolder } from "../../files/folders/folder-name"
import { type FolderWalk, walkFolder } from "../../files/folders/walk-folder"
import { ifMissing } from "../../files/if-missing"
import { exists, isBelow, isTaken } from "../../files/paths"
import { ownFile } from "../../files/project/own-files"
import { updatePackageJson } from "../../files/project/package-json"
import { serial } from "../../files/serial"
import { removeStaleTemps, TEMP_PREFIX, tempPath, writeFileAtomic } from "../../files/writing/write-file"
import type { ProjectRecord } from "../../registry/registry"
import type { ProjectState } from "../project-state"
import type { Projects } from "../projects"
import { readTracked, type Tracked } from "../source/tracked-files"
import { clearPublishedPlan, leaveVideos } from "./copied-folder"

/** What is made again in the copy, or belongs to the first project alone. */
const LEFT_OUT = ["node_modules", "exports", ".git", join(".pelmor", "cache"), JOURNAL]

const MOST_ROUNDS = 10
const MOST = { entries: 3_000_000, folders: 100_000 }

/**
 * Copies a project beside itself, as a project of its own that nobody has opened yet. It has its name once it is whole:
 * a large one takes minutes.
 */
export async function duplicateProject(projects: Projects, project: string): Promise<ProjectRecord> {
  const { id, dir, name, workspace } = projects.get(project)
  const parent = dirname(dir)
  await removeStaleTemps(parent)
  let copy = tempPath(join(parent, "copy"))
  try {
    await copyEntry(dir, copy, dir)
    const now = await catchUp(projects.state(id), dir, copy)
    if (projects.state(id).dir !== dir || !(await exists(dir))) {
      throw new Failure("conflict", `The folder of ${name} was moved while it was copied. Duplicate it again.`)
    }
    await ownLinks(dir, copy)
    const copied = await readTracked(copy)
    for (const [path, text] of now.files) {
      if (copied.files.get(path) !== text) await writeFileAtomic(await ownFile(copy, path), text)
    }
    await updatePackageJson(copy, (pkg) => {
      delete pkg.projectId
      clearPublishedPlan(pkg)
      pkg.displayName = `${pkg.displayName || name} copy`
    })
    await leaveVideos(copy)
    copy = await serial(`create#${parent}`, async () => {
      const folder = await freeFolder(parent, `${basename(dir)} copy`)
      await rename(copy, folder)
      return folder
    })
    const made = await projects.open(copy, { touch: false, workspace })
    await projects.view?.copyProject(id, made.id)
    return made
  } catch (error) {
    await rm(copy, { recursive: true, force: true })
    throw error
  }
}

/**
 * People and agents go on while a project is copied, and move clips from folders that are still to come into some that are
 * done. Ends when the copy has all files of one moment, and gives the texts of that moment: never half of an edit.
 */
async function catchUp(state: ProjectState, dir: string, copy: string): Promise<Tracked> {
  for (let round = 1; ; round++) {
    const { texts, there, copied } = await state.historyTurn(async () => ({
      texts: await state.sourceTurn(() => readTracked(dir)),
      there: await walk(dir),
      copied: await walk(copy),
    }))
    const missing = lacking(copied, there)
    // By then it is something that writes new files all the time.
    if (missing.length === 0 || round === MOST_ROUNDS) {
      if (there.isWhole) for (const path of lacking(there, copied)) await rm(join(copy, path))
      return texts
    }
    for (const path of missing) await copyEntry(join(dir, path), join(copy, path), dir)
  }
}

/** Has the copy play files of its own where a link leads to one of the first project, which may go to the trash. */
async function ownLinks(dir: string, copy: string): Promise<void> {
  const home = await realpath(dir)
  for (const path of (await walk(copy)).links) {
    const target = await realpath(join(dir, path)).catch(ifMissing(undefined))
    if (!target || !isBelow(home, target)) continue
    const [link, own] = [join(copy, path), join(copy, relative(home, target))]
    // Such as an export that the film plays.
    if (!(await exists(own))) await cp(target, own, COPYING)
    if (!isAbsolute(await readlink(link))) continue
    await rm(link)
    await symlink(relative(dirname(link), own), link)
  }
}

const copyEntry = (from: string, to: string, project: string) =>
  cp(from, to, {
    ...COPYING,
    // What was there as the copy began may have gone.
    filter: async (path) => isCopied(relative(project, path)) && (await isTaken(path)),
  })

/** Where the disk can, the copy of a film takes no room. */
const COPYING = { recursive: true, verbatimSymlinks: true, mode: constants.COPYFILE_FICLONE }

/** What is being written right now has another name in a moment. */
const isCopied = (path: string) => !LEFT_OUT.includes(normalize(path)) && !basename(path).startsWith(TEMP_PREFIX)

const walk = (folder: string) => walkFolder(folder, isCopied, MOST)

/** What the other folder has and this one lacks. */
function lacking({ files, links }: FolderWalk, other: FolderWalk): string[] {
  const has = new Set([...files, ...links])
  return [...other.files, ...other.links].filter((path) => !has.has(path) && isCopied(path))
}

import { constants } from "node:fs"
import { cp, rename, rm } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import { Failure } from "../../../shared/failure"
import { freeFolder } from "../../files/folder-name"
import { JOURNAL } from "../../files/journal"
import { ownFile } from "../../files/own-files"
import { updatePackageJson } from "../../files/package-json"
import { exists, isTaken } from "../../files/paths"
import { serial } from "../../files/serial"
import { removeStaleTemps, TEMP_PREFIX, tempPath, writeFileAtomic } from "../../files/write-file"
import type { ProjectRecord } from "../../registry/registry"
import type { Projects } from "../projects"
import { readTracked } from "../source/tracked-files"
import { clearPublishedPlan, leaveVideos } from "./copied-folder"

/** What is made again in the copy, or belongs to the first project alone. */
const LEFT_OUT = ["node_modules", "exports", ".git", join(".pelmor", "cache"), JOURNAL]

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
    await cp(dir, copy, {
      recursive: true,
      verbatimSymlinks: true,
      // What is being written right now has another name in a moment, and what was there as the copy began may have gone.
      filter: async (path) =>
        !LEFT_OUT.includes(relative(dir, path)) && !basename(path).startsWith(TEMP_PREFIX) && (await isTaken(path)),
      // Where the disk can, the copy of a film takes no room.
      mode: constants.COPYFILE_FICLONE,
    })
    const state = projects.state(id)
    if (state.dir !== dir || !(await exists(dir))) {
      throw new Failure("conflict", `The folder of ${name} was moved while it was copied. Duplicate it again.`)
    }
    // People and agents go on meanwhile. The copy has the texts of one moment, never half of an edit.
    const [now, copied] = [await state.sourceTurn(() => readTracked(dir)), await readTracked(copy)]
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

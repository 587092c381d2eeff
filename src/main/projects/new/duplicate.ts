import { constants } from "node:fs"
import { cp, rename, rm } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import { freeFolder } from "../../files/folder-name"
import { updatePackageJson } from "../../files/package-json"
import { serial } from "../../files/serial"
import { removeStaleTemps, TEMP_PREFIX, tempPath } from "../../files/write-file"
import type { ProjectRecord } from "../../registry/registry"
import type { Projects } from "../projects"
import { clearPublishedPlan, leaveVideos } from "./copied-folder"

/** What is made again in the copy, or belongs to the first project alone. */
const LEFT_OUT = ["node_modules", "exports", ".git", join(".pelmor", "cache")]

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
      // What is being written right now has another name in a moment.
      filter: (path) => !LEFT_OUT.includes(relative(dir, path)) && !basename(path).startsWith(TEMP_PREFIX),
      // Where the disk can, the copy of a film takes no room.
      mode: constants.COPYFILE_FICLONE,
    })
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

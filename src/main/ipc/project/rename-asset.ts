import { lstat, rename } from "node:fs/promises"
import { dirname, extname, join, resolve } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { insideRoot, makeFolder, sameFile } from "../../files/paths"
import { serial } from "../../files/serial"
import type { Projects } from "../../projects/projects"
import { repairLinks } from "../../versions/footage/relink"

/** Gives a file of a project's library another name or folder; gives its new path in there. */
export async function renameAsset(projects: Projects, project: string, from: string, wanted: string): Promise<string> {
  const { id, dir } = projects.get(project)
  const assets = join(dir, "assets")
  const path = wanted.replace(/^\/+|\/+$/g, "")
  if (path === "" || path.split("/").some((part) => part === "." || part === "..")) {
    throw invalidInput("Not a library path")
  }
  const to = extname(path) ? path : path + extname(from)
  const [old, next] = [resolve(assets, from), resolve(assets, to)]
  if (old === assets || !(await insideRoot(assets, old)) || !(await insideRoot(assets, next))) {
    throw invalidInput("Path leaves the library")
  }

  await serial(`${dir}#link`, async () => {
    // On a disk that ignores case, a name that changes only its case finds its own file there.
    if ((await isTaken(next)) && !(await sameFile(old, next))) throw new Failure("conflict", `${to} already exists`)
    await makeFolder(dirname(next))
    await rename(old, next)
  })
  // A link to stored footage counts from its own folder.
  await repairLinks(dir).catch(() => {})
  projects.emit("assets", id)
  return to
}

/** A link whose file has gone still has its name. */
function isTaken(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}

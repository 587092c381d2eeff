import { constants } from "node:fs"
import { copyFile, link, lstat, rm, stat, symlink } from "node:fs/promises"
import { basename, dirname, extname, join } from "node:path"
import { moveOver, tempPath } from "../../../files/write-file"

// Footage is often too big to copy into a project, so the library holds a link to it.

/** Makes a link to a file or folder under the first free name in a folder; gives the name. */
export async function linkUnderFreeName(folder: string, target: string): Promise<string> {
  const name = await freeName(folder, basename(target))
  await makeLink(join(folder, name), target)
  return name
}

/** Puts a link in the place of what is there. It is made first, so whatever fails leaves the old one. */
export async function replaceLink(path: string, target: string): Promise<void> {
  const made = tempPath(join(dirname(path), "link"))
  try {
    await makeLink(made, target)
    await moveOver(made, path)
  } finally {
    await rm(made, { force: true })
  }
}

/** `clip.mp4`, else `clip 2.mp4` and so on. A link whose file has gone still has its name. */
export async function freeName(folder: string, name: string): Promise<string> {
  const extension = extname(name)
  const stem = basename(name, extension)
  let free = name
  for (let number = 2; await isTaken(join(folder, free)); number++) free = `${stem} ${number}${extension}`
  return free
}

export function isTaken(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}

async function makeLink(path: string, target: string): Promise<void> {
  const isFolder = (await stat(target)).isDirectory()
  try {
    await symlink(target, path, isFolder ? "junction" : "file")
  } catch (error) {
    // Windows lets few people make links to files.
    if (isFolder || (error as NodeJS.ErrnoException).code !== "EPERM") throw error
    await link(target, path).catch(() => copyFile(target, path, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE))
  }
}

import { constants } from "node:fs"
import { copyFile, link, readdir, rm, stat, symlink } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import pLimit from "p-limit"
import { invalidInput } from "../../../shared/failure"
import { isBelow } from "../../files/paths"
import { freeTake } from "../../files/writing/free-name"
import { putIfFree } from "../../files/writing/replace-file"
import { moveOver, tempPath } from "../../files/writing/write-file"

// Footage is often too big to copy into a project, so the library holds a link to it.

const LINKED_AT_ONCE = 16

/**
 * Makes links to files and folders under the first free names in a folder; gives the names in the same order. Those to
 * what lies in the project itself still lead there when the project has moved.
 */
export async function linkUnderFreeNames(
  folder: string,
  targets: readonly string[],
  project: string,
): Promise<string[]> {
  const taken = new Set(await readdir(folder))
  const takeName = (target: string): string => {
    const name = freeTake(basename(target), (name) => taken.has(name))
    taken.add(name)
    return name
  }
  const makeUnder = async (name: string, target: string): Promise<string> => {
    try {
      await makeLink(join(folder, name), target, isBelow(project, target))
      return name
    } catch (error) {
      // Another program took it meanwhile, or the disk takes two ways of writing for one name.
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error
      return makeUnder(takeName(target), target)
    }
  }
  const turn = pLimit(LINKED_AT_ONCE)
  const named = targets.map((target) => [takeName(target), target] as const)
  return Promise.all(named.map(([name, target]) => turn(() => makeUnder(name, target))))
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

async function makeLink(path: string, target: string, isNear = false): Promise<void> {
  const isFolder = (await stat(target)).isDirectory()
  // Windows takes no relative way to a folder.
  const way = isNear && !(isFolder && process.platform === "win32") ? relative(dirname(path), target) : target
  try {
    await symlink(way, path, isFolder ? "junction" : "file")
  } catch (error) {
    // Windows lets few people make links to files, and memory cards and many outer drives know none.
    if ((error as NodeJS.ErrnoException).code !== "EPERM") throw error
    if (isFolder) {
      const folder = basename(target)
      throw invalidInput(
        `The project's disk can't hold a link to the folder ${folder}. Import the files in it instead.`,
      )
    }
    await link(target, path).catch(() => copyWhole(target, path))
  }
}

/** A copy that is cut short never stands under the name of its file. */
async function copyWhole(from: string, to: string): Promise<void> {
  const copy = tempPath(to)
  try {
    await copyFile(from, copy, constants.COPYFILE_FICLONE)
    if (!putIfFree(copy, to)) throw Object.assign(new Error(`${to} already exists`), { code: "EEXIST" })
  } finally {
    await rm(copy, { force: true })
  }
}

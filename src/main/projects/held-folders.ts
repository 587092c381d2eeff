import { readdir, readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { invalidInput } from "../../shared/failure"
import { ifMissing, ifUnusable } from "../files/if-missing"
import { insideRoot } from "../files/paths"
import { readPackageJson } from "../files/project/package-json"
import type { ProjectRecord, Registry } from "../registry/registry"

// A folder dialog starts in the folder that holds all of a person's films, and one key makes that a project. Whatever
// happens to a project's folder then happens to all of them.

type Known = Pick<Registry, "root" | "workspaces" | "projects">

/** Fails for a folder that holds more than one film, and for one that only holds what a film is made of. */
export async function requireOwnFolder(dir: string, known: Known): Promise<void> {
  const whole = await filmAround(dir, known)
  if (whole) throw invalidInput(`${dir} belongs to the project ${whole.name}. Open ${whole.dir} instead.`)
  const held = (await heldIn(dir, known)) ?? (await projectIn(dir))
  if (!held) return
  throw invalidInput(`${dir} holds ${held}, so it can't be a project itself. Open the folder of one project.`)
}

/** Fails for a folder that would take something else than its project to the trash. */
export async function requireOnlyItself({ id, name, dir }: ProjectRecord, known: Known): Promise<void> {
  const stays = "so it stays where it is. Remove the project from the list instead."
  // Also of a package.json with a mistake in it.
  const text = await readFile(join(dir, "package.json"), "utf8").catch(ifMissing(""))
  if (!text.includes(JSON.stringify(id))) throw invalidInput(`${dir} is not the folder of ${name} any more, ${stays}`)
  const held = (await heldIn(dir, known)) ?? (await projectBelow(dir))
  if (held) throw invalidInput(`${dir} also holds ${held}, ${stays}`)
}

async function heldIn(dir: string, { root, workspaces, projects }: Known): Promise<string | undefined> {
  const places = [
    ...projects.filter((other) => other.dir !== resolve(dir)).map((other) => [`the project ${other.name}`, other.dir]),
    ...workspaces.map(({ name, dir }) => [`the workspace ${name}`, dir]),
    ["your projects", root],
    ["your home folder", homedir()],
  ] as const
  for (const [name, place] of places) if (await insideRoot(dir, place)) return name
}

/** The project that keeps its media or the app's files in a folder, unless somebody has made that a film of its own. */
async function filmAround(dir: string, { projects }: Known): Promise<ProjectRecord | undefined> {
  for (const project of projects) {
    for (const part of ["assets", ".pelmor"]) {
      if (await insideRoot(join(project.dir, part), dir)) return (await idOf(dir)) ? undefined : project
    }
  }
}

/** One that the app doesn't know yet, in a folder that is none itself. */
const projectIn = async (dir: string) => ((await idOf(dir)) ? undefined : projectBelow(dir))

async function projectBelow(dir: string): Promise<string | undefined> {
  const entries = await readdir(dir, { withFileTypes: true }).catch(ifMissing([]))
  for (const entry of entries) {
    if (entry.isDirectory() && (await idOf(join(dir, entry.name)))) return `the project ${entry.name}`
  }
}

const idOf = async (folder: string) => (await readPackageJson(folder).catch(ifUnusable(undefined)))?.projectId

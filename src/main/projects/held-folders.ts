import { readdir } from "node:fs/promises"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { invalidInput } from "../../shared/failure"
import { readPackageJson } from "../files/package-json"
import { insideRoot } from "../files/paths"
import type { Registry } from "../registry/registry"

// A folder dialog starts in the folder that holds all of a person's films, and one key makes that a project. Whatever
// happens to a project's folder then happens to all of them.

type Known = Pick<Registry, "root" | "workspaces" | "projects">

/** Fails for a folder that holds more than one film. */
export async function requireOwnFolder(dir: string, known: Known): Promise<void> {
  const held = (await heldIn(dir, known)) ?? (await projectIn(dir))
  if (!held) return
  throw invalidInput(`${dir} holds ${held}, so it can't be a project itself. Open the folder of one project.`)
}

/** Fails for a folder that would take something else than its project to the trash. */
export async function requireNothingHeld(dir: string, known: Known): Promise<void> {
  const held = await heldIn(dir, known)
  if (!held) return
  throw invalidInput(`${dir} also holds ${held}, so it stays where it is. Remove the project from the list instead.`)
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

/** One that the app doesn't know yet, in a folder that is none itself. */
async function projectIn(dir: string): Promise<string | undefined> {
  const idOf = async (folder: string) => (await readPackageJson(folder).catch(() => undefined))?.projectId
  if (await idOf(dir)) return undefined
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => [])
  for (const entry of entries) {
    if (entry.isDirectory() && (await idOf(join(dir, entry.name)))) return `the project ${entry.name}`
  }
}

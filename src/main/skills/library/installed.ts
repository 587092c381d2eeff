import { randomBytes } from "node:crypto"
import { readdir, rename, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../../shared/is-record"
import { readJson } from "../../files/json"
import { exists, makeFolder } from "../../files/paths"
import { writeFileAtomic } from "../../files/write-file"
import { SKILL_NAME } from "../../projects/settings"
import { sharedPaths } from "../../workspaces/workspace-files"

// The skills of the library that are on this machine: a folder for each, and beside them a file that tells their
// versions. Work on them is done in hidden folders, and what is whole is moved into place.

interface Installed {
  version: string
  sha256: string
  /** Milliseconds since the Unix epoch. */
  installedAt: number
}

interface LibraryState {
  installed: Record<string, Installed>
  /** Skills for everybody that this person took out. */
  removed: string[]
}

/** Where one projects folder has them. Who began with one place ends there, wherever the folder has moved meanwhile. */
export interface LibraryPlace {
  folder: string
  stateFile: string
  /** Takes what a person has changed and would lose. */
  archive: string
}

const STAGING = /^\.staging-(.+)-[0-9a-f]{8}$/

/** Some disks know times only to two seconds. */
const JUST_THEN_MS = 2500

export function libraryPlace(root: string): LibraryPlace {
  const { library, data } = sharedPaths(root)
  return { folder: library, stateFile: join(data, "library.json"), archive: join(data, "skills-archive") }
}

export async function readState({ stateFile }: LibraryPlace): Promise<LibraryState> {
  const state = await readJson<unknown>(stateFile, {})
  const { installed, removed } = isRecord(state) ? state : {}
  return {
    installed: isRecord(installed) ? (installed as LibraryState["installed"]) : {},
    removed: Array.isArray(removed) ? removed : [],
  }
}

/** Only for who has the turn in this place. */
export async function changeState(place: LibraryPlace, change: (state: LibraryState) => void): Promise<void> {
  const state = await readState(place)
  change(state)
  await writeFileAtomic(place.stateFile, `${JSON.stringify(state, null, 1)}\n`)
}

/** The names of those that are there, in order. */
export async function installedSkills({ folder }: LibraryPlace): Promise<string[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => SKILL_NAME.test(name)).sort()
  const are = await Promise.all(names.map((name) => isSkill(join(folder, name))))
  return names.filter((_name, i) => are[i])
}

export const isSkill = (folder: string) =>
  stat(join(folder, "SKILL.md")).then(
    (entry) => entry.isFile(),
    () => false,
  )

export const newStaging = ({ folder }: LibraryPlace, name: string) =>
  join(folder, `.staging-${name}-${randomBytes(4).toString("hex")}`)

/** Puts a new folder in the place of a skill's; the old one goes to `old`, and comes back when that fails. */
export async function replaceSkill(target: string, next: string, old: string): Promise<void> {
  const hadOne = await moveAway(target, old)
  try {
    await rename(next, target)
  } catch (error) {
    if (hadOne) await rename(old, target).catch(() => {})
    throw error
  }
}

/** False when there was nothing. */
export async function moveAway(from: string, to: string): Promise<boolean> {
  try {
    await rename(from, to)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error
    return false
  }
}

/** Deletes a skill that was moved away. What somebody wrote in it is kept. */
export async function discard(place: LibraryPlace, name: string, folder: string): Promise<void> {
  const since = (await readState(place)).installed[name]?.installedAt
  if (await isEdited(folder, since)) {
    await makeFolder(place.archive)
    await rename(folder, join(place.archive, `${name}-${Date.now()}`))
  } else await rm(folder, { recursive: true, force: true })
}

/** Whether somebody has changed a skill since it was installed. One that nobody knows of is somebody's own. */
export async function isEdited(folder: string, installedAt = 0): Promise<boolean> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  const files = entries.filter((entry) => entry.isFile() && !entry.name.startsWith("."))
  const found = await Promise.all(files.map(({ parentPath, name }) => stat(join(parentPath, name))))
  return found.some(({ mtimeMs }) => mtimeMs > installedAt + JUST_THEN_MS)
}

/** Clears up after a run that ended in the middle of something. */
export async function sweep({ folder }: LibraryPlace): Promise<void> {
  for (const entry of await readdir(folder).catch(() => [])) {
    const name = STAGING.exec(entry)?.[1]
    if (!name) continue
    const [staging, target] = [join(folder, entry), join(folder, name)]
    const old = join(staging, "old")
    // The new version was about to take this one's place.
    if ((await isSkill(old)) && !(await exists(target))) await rename(old, target).catch(() => {})
    await rm(staging, { recursive: true, force: true }).catch(() => {})
  }
}

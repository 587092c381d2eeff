import { randomBytes } from "node:crypto"
import { readdir, rename, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../../shared/is-record"
import { readAppState, writeAppState } from "../../files/app-state/app-state"
import { walkFolder } from "../../files/folders/walk-folder"
import { ifMissing, ifUnreadable } from "../../files/if-missing"
import { exists, isTaken, makeFolder } from "../../files/paths"
import { MadeFiles } from "../../files/project/made-files"
import { log } from "../../log/log"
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

export interface LibraryState {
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
  /** What all that was installed here held. */
  made: MadeFiles
}

/** In a staging folder, the skill whose place was wanted. */
const OLD = "old"

const STAGING = /^\.staging-(.+)-[0-9a-f]{8}$/

/** What systems leave in any folder that somebody looks at. */
const SYSTEM_FILES = /(^|\/)(\.DS_Store|\._[^/]*|Thumbs\.db|desktop\.ini)$/

export function libraryPlace(root: string): LibraryPlace {
  const { library, libraryMade, data } = sharedPaths(root)
  return {
    folder: library,
    stateFile: join(data, "library.json"),
    archive: join(data, "skills-archive"),
    made: new MadeFiles(libraryMade),
  }
}

export async function readState({ stateFile }: LibraryPlace): Promise<LibraryState> {
  const { installed, removed } = await readAppState(stateFile, {} as Record<string, unknown>, isRecord)
  return {
    installed: isRecord(installed) ? (installed as LibraryState["installed"]) : {},
    removed: Array.isArray(removed) ? removed : [],
  }
}

/** Only for who has the turn in this place. */
export async function changeState(place: LibraryPlace, change: (state: LibraryState) => void): Promise<void> {
  const state = await readState(place)
  change(state)
  await writeAppState(place.stateFile, `${JSON.stringify(state, null, 1)}\n`)
}

/** The names of those that are there, in order. */
export async function installedSkills({ folder }: LibraryPlace): Promise<string[]> {
  const names = (await readdir(folder).catch(ifUnreadable([]))).filter((name) => SKILL_NAME.test(name)).sort()
  const are = await Promise.all(names.map((name) => isSkill(join(folder, name))))
  return names.filter((_name, i) => are[i])
}

export const isSkill = (folder: string) =>
  stat(join(folder, "SKILL.md")).then((entry) => entry.isFile(), ifMissing(false))

export const newStaging = ({ folder }: LibraryPlace, name: string) =>
  join(folder, `.staging-${name}-${randomBytes(4).toString("hex")}`)

/** Puts a new folder in the place of a skill's. The old one waits in the staging folder, and comes back when that fails. */
export async function replaceSkill(target: string, next: string, staging: string): Promise<void> {
  const hadOne = await moveAway(target, staging)
  try {
    await rename(next, target)
  } catch (error) {
    if (hadOne) await rename(join(staging, OLD), target).catch(() => {})
    throw error
  }
}

/** Moves a skill into a staging folder, in one step: agents find the whole of it or none. False when there was nothing. */
export async function moveAway(from: string, staging: string): Promise<boolean> {
  await makeFolder(staging)
  try {
    await rename(from, join(staging, OLD))
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error
    return false
  }
}

/** Removes a staging folder. A skill in it that somebody has written in goes to the archive; until it can, all stays. */
export async function clearStaging(place: LibraryPlace, name: string, staging: string): Promise<void> {
  const old = join(staging, OLD)
  try {
    if ((await isTaken(old)) && (await isEdited(place, old))) {
      await makeFolder(place.archive)
      await rename(old, join(place.archive, `${name}-${Date.now()}`))
    }
    await rm(staging, { recursive: true, force: true })
  } catch (error) {
    log("warn", `[library] ${name} as it was before waits in ${staging}: ${(error as Error).message}`)
  }
}

/** Whether a skill holds something else than what was installed. */
export async function isEdited({ made }: LibraryPlace, folder: string): Promise<boolean> {
  const { files, links, isWhole } = await walkFolder(folder)
  const own = files.filter((file) => !SYSTEM_FILES.test(file)).map((file) => join(folder, file))
  return links.length > 0 || !isWhole || !(await made.has(...own))
}

/** Clears up after a run that ended in the middle of something. */
export async function sweep(place: LibraryPlace): Promise<void> {
  for (const entry of await readdir(place.folder).catch(ifUnreadable([]))) {
    const name = STAGING.exec(entry)?.[1]
    if (!name) continue
    const [staging, target] = [join(place.folder, entry), join(place.folder, name)]
    const old = join(staging, OLD)
    // The new version was about to take this one's place.
    if ((await isSkill(old)) && !(await exists(target))) await rename(old, target).catch(() => {})
    await clearStaging(place, name, staging)
  }
}

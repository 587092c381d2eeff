import { rename as moveFolder, stat } from "node:fs/promises"
import { dirname, isAbsolute, join, resolve } from "node:path"
import { invalidInput } from "../../shared/failure"
import type { Plan } from "../../shared/plan/plan"
import { folderName } from "../files/folders/folder-name"
import { ifUnreadable } from "../files/if-missing"
import { exists, leadToOne, realFolder } from "../files/paths"
import { missingFolder } from "../files/project/missing-folder"
import { updatePackageJson } from "../files/project/package-json"
import { serial } from "../files/serial"
import { log } from "../log/log"
import type { ProjectRecord, ProjectSummary, Registry, WorkspaceRecord } from "../registry/registry"
import type { Plans } from "../workspaces/plans"
import type { Emit } from "./events"
import { requireOnlyItself, requireOwnFolder } from "./held-folders"
import { findLostFolder } from "./lost-folder"
import { type AppFolders, adoptFolder } from "./new/adopt-folder"
import { createFolder } from "./new/create-folder"
import type { Frame } from "./new/starter"
import type { ProjectStates } from "./project-states"
import { type FolderRenamed, inEveryTurn, renameFolder } from "./rename-folder"

/** One line of a list of projects. */
export interface ProjectRow extends ProjectRecord {
  /** Whether its folder can be reached now. */
  available: boolean
  plan?: Plan
}

export interface OpenOptions {
  /** False for a project that no editor shows: it stays where it is among those opened last. */
  touch?: boolean
  /** The id of a new project's workspace, in place of the open one. */
  workspace?: string
}

export interface ListPlace extends AppFolders {
  /** Moves a folder to the system's trash. */
  trash(path: string): Promise<void>
}

/** Which folders are projects, and what becomes of them. */
export class ProjectList {
  /** The ids of folders that are being opened: two copies of a project may be at the same moment. */
  readonly #opening = new Map<string, string>()
  /** The looks for folders that are gone. */
  readonly #looked = new Map<ProjectRecord, Promise<void>>()

  constructor(
    readonly registry: Registry,
    readonly states: ProjectStates,
    readonly plans: Plans,
    readonly place: ListPlace,
    readonly emit: Emit,
  ) {}

  /** Every project; one whose folder was renamed, also while the app was ended, is found again. */
  rows(): Promise<ProjectRow[]> {
    return Promise.all(
      this.registry.projects.map(async (record) => {
        // One look tells all of most projects. Only where it finds nothing is the folder looked for.
        let found = await this.plans.look(record.dir)
        if (found) this.#looked.delete(record)
        const available = found !== undefined || (await this.#find(record))
        if (available) found ??= await this.plans.look(record.dir)
        const { openedAt = 0, workspace = this.registry.activeWorkspace } = record
        return { ...record, openedAt, workspace, available, ...(found?.plan && { plan: found.plan }) }
      }),
    )
  }

  /** Makes a project in a folder of its own, in the workspace's folder unless a parent is given. */
  async create(
    name: string,
    workspace: WorkspaceRecord | undefined,
    parent: string | undefined,
    frame: Partial<Frame>,
  ): Promise<ProjectRecord> {
    if (parent !== undefined && !isAbsolute(parent)) {
      throw invalidInput("The location must be an absolute folder path.")
    }
    const home = resolve(parent ?? workspace?.dir ?? this.registry.root)
    const folder = await createFolder(home, name, frame, this.place.docsDir)
    return this.open(folder, { workspace: workspace?.id })
  }

  /** Registers any folder as a project, and gives it what it lacks of one. */
  async open(folder: string, { touch = true, workspace }: OpenOptions): Promise<ProjectRecord> {
    if (!isAbsolute(folder)) {
      throw invalidInput("The project folder must be an absolute path", { advice: "Pass the full path." })
    }
    // Whoever opens it at the same moment by another way finds the project that it became.
    return serial(`${await realFolder(folder)}#open`, () => this.#open(folder, { touch, workspace }))
  }

  async #open(folder: string, { touch, workspace }: OpenOptions): Promise<ProjectRecord> {
    const here = await this.#recordAt(resolve(folder))
    if (here) await this.follow(here)
    const dir = here?.dir ?? resolve(folder)
    if (!here) await requireOwnFolder(dir, this.registry)
    const adopting = adoptFolder(dir, this.place, (id) => this.#isOfAnother(dir, id))
    const { id, name } = await adopting.finally(() => this.#opening.delete(dir))

    const { projects, activeWorkspace } = this.registry
    const known = projects.find((record) => record.id === id) ?? projects.find((record) => record.dir === dir)
    // Its workspace may have been removed while the folder was made.
    const home = this.registry.workspaces.some((listed) => listed.id === workspace) ? workspace : activeWorkspace
    const record = known ?? { id, dir, name, openedAt: 0, workspace: home }
    if (!known) projects.push(record)
    if (record.dir !== dir) {
      this.#moveTo(record, dir, () => {
        this.states.forget(record)
        record.dir = dir
      })
    }
    Object.assign(record, { id, name, inode: await inodeOf(dir) })
    if (touch) record.openedAt = Date.now()
    // The folder of one project that became another's: two records never share a folder.
    if (here && here !== record) await this.remove(here, false)
    else await this.#save()
    return record
  }

  /** Notes that an editor opened the project now. */
  async touch(record: ProjectRecord): Promise<void> {
    record.openedAt = Date.now()
    await this.#save()
  }

  async setSummary(record: ProjectRecord, seen: Partial<ProjectSummary>): Promise<void> {
    const summary: ProjectSummary = {
      width: rounded(seen.width, 0),
      height: rounded(seen.height, 0),
      fps: rounded(seen.fps, 3),
      duration: rounded(seen.duration, 2),
    }
    if (summary.width === 0 || summary.height === 0) return
    if (Object.entries(summary).every(([key, value]) => record.summary?.[key as keyof ProjectSummary] === value)) return
    record.summary = summary
    await this.#save()
  }

  /** Renames a project, and its folder too where the app chose the place. */
  async rename(
    record: ProjectRecord,
    given: string,
    isExported: () => boolean,
  ): Promise<FolderRenamed & { record: ProjectRecord }> {
    const name = given.trim()
    if (!name) throw invalidInput("A project needs a name.")
    const mustExist = missingFolder(record.name, "it was not renamed")
    await updatePackageJson(record.dir, (pkg) => Object.assign(pkg, { displayName: name }), { mustExist })
    record.name = name

    const from = record.dir
    const { isWatched } = this.states.of(record)
    const places = [this.registry.root, ...this.registry.workspaces.map(({ dir }) => dir)]
    const renamed = await renameFolder(from, folderName(name), { places, isExported }, async (to) => {
      this.states.of(record).close()
      await moveFolder(from, to)
      this.states.move(record, to)
    })
    const state = this.states.of(record)
    if (isWatched && !state.isWatched) {
      state.watch()
      state.scheduleCompile()
    }
    if (record.dir !== from) this.emit("moved", from, record.dir)
    await this.#save()
    return { record, ...renamed }
  }

  /** Goes on with a project whose folder was renamed by someone else. */
  async follow(record: ProjectRecord): Promise<void> {
    if (await exists(record.dir)) return
    const dir = await findLostFolder(record, (folder) => this.registry.projects.some((other) => other.dir === folder))
    if (!dir || (await exists(record.dir))) return
    this.#moveTo(record, dir, () => this.states.move(record, dir))
    // The next start finds it again.
    await this.#save().catch((error) => log("warn", `[projects] could not save the list of projects: ${error.message}`))
  }

  /** Whether a project's folder is there, or was found under another name. One that is gone is looked for once. */
  async #find(record: ProjectRecord): Promise<boolean> {
    const isHere = await exists(record.dir).catch(ifUnreadable(undefined))
    if (isHere) this.#looked.delete(record)
    // Where its disk doesn't answer, the project isn't lost: it is looked for nowhere else.
    if (isHere !== false) return isHere === true
    const looked = this.#looked.get(record) ?? this.follow(record)
    this.#looked.set(record, looked)
    await looked
    return exists(record.dir).catch(ifUnreadable(false))
  }

  /** Takes a project off the list, and with `deleteFiles` moves its folder to the system's trash: first, as it can fail. */
  async remove(record: ProjectRecord, deleteFiles: boolean): Promise<void> {
    if (deleteFiles && (await exists(record.dir))) await this.#trash(record)
    this.states.forget(record)
    this.registry.projects = this.registry.projects.filter((other) => other !== record)
    await this.registry.save()
    this.emit("removed", record.id)
    this.emit("list")
  }

  async #trash(record: ProjectRecord): Promise<void> {
    await requireOnlyItself(record, this.registry)
    const state = this.states.of(record)
    const { isWatched } = state
    state.close()
    try {
      await inEveryTurn(record.dir, () => this.place.trash(record.dir))
    } catch (error) {
      if (isWatched) state.watch()
      throw error
    }
  }

  /** Whoever has the project open goes on with it in its new place. */
  #moveTo(record: ProjectRecord, dir: string, move: () => void): void {
    const from = record.dir
    const { isFollowed } = this.states.of(record)
    move()
    if (isFollowed) {
      const state = this.states.of(record)
      state.watch()
      state.scheduleCompile()
    }
    this.emit("moved", from, dir)
  }

  /** The record of a folder, by whatever spelling or link the folder is given. */
  async #recordAt(dir: string): Promise<ProjectRecord | undefined> {
    const { projects } = this.registry
    const found = projects.find((record) => record.dir === dir)
    if (found) return found
    const isSame = await Promise.all(projects.map((record) => leadToOne(record.dir, dir)))
    return projects[isSame.indexOf(true)]
  }

  /** Whether an id belongs to a project in another folder that is still there, or is being opened now. */
  async #isOfAnother(dir: string, id: string): Promise<boolean> {
    for (const [folder, taken] of this.#opening) if (taken === id && folder !== dir) return true
    this.#opening.set(dir, id)
    const other = this.registry.projects.find((record) => record.id === id)
    if (!other || (await leadToOne(other.dir, dir))) return false
    if (await exists(join(other.dir, "package.json")).catch(ifUnreadable(true))) return true
    // Where its disk is there, it was moved. Where that is away, this is a copy of it, but for the folder itself.
    if (await exists(dirname(other.dir))) return false
    return other.inode !== undefined && other.inode !== (await inodeOf(dir))
  }

  async #save(): Promise<void> {
    await this.registry.save()
    this.emit("list")
  }
}

const inodeOf = (dir: string): Promise<number | undefined> => stat(dir).then(({ ino }) => ino, ifUnreadable(undefined))

function rounded(value: unknown, digits: number): number {
  const number = Math.round(Number(value) * 10 ** digits) / 10 ** digits
  return Number.isFinite(number) ? number : 0
}

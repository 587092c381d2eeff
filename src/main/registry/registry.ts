import { homedir } from "node:os"
import { basename, isAbsolute, join, resolve } from "node:path"
import { Failure } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { copyAppState, readAppState, writeAppState } from "../files/app-state/app-state"
import { ifUnreadable } from "../files/if-missing"
import { guardHome } from "../files/paths"
import { serial } from "../files/serial"

// What the app remembers of its projects and workspaces between two starts: `projects.json` in the profile folder.

export interface ProjectRecord {
  /** Also in the project's package.json as `projectId`. */
  id: string
  /** Absolute and normalized. */
  dir: string
  /** Also in the project's package.json as `displayName`. */
  name: string
  /** When an editor last opened it, in milliseconds; 0 for a copy that none has opened yet. */
  openedAt: number
  workspace?: string
  summary?: ProjectSummary
  /** The folder's number on its disk, which it keeps when it is renamed or moved there. */
  inode?: number
}

/** What the editor last saw of the active scene. */
export interface ProjectSummary {
  width: number
  height: number
  fps: number
  /** In seconds. */
  duration: number
}

export interface WorkspaceRecord {
  id: string
  name: string
  /** One emoji, or empty to show the name's first letter. */
  icon: string
  /** Stays the same when the workspace is renamed. */
  dir: string
  createdAt: number
}

export function defaultRoot(): string {
  return join(homedir(), "Pelmor")
}

export class Registry {
  /** The projects folder. */
  root = defaultRoot()
  /** The id of the open workspace. */
  activeWorkspace = ""
  workspaces: WorkspaceRecord[] = []
  projects: ProjectRecord[] = []
  /** What a newer version of the app keeps in the same file. */
  #others: Record<string, unknown> = {}
  readonly #file: string
  /** The list as the last start found it, for one that is damaged since. */
  readonly #spare: string

  constructor(profile: string) {
    this.#file = join(profile, "projects.json")
    this.#spare = join(profile, "projects.last-start.json")
  }

  /** Reads what was saved. */
  async load(): Promise<void> {
    const none: SavedRegistry = {}
    let saved = await readAppState(this.#file, none, isSavedRegistry)
    if (saved === none) saved = await readAppState(this.#spare, none, isSavedRegistry).catch(ifUnreadable(none))
    else this.#keepSpare(JSON.stringify(saved))
    const { root, activeWorkspace, workspaces = [], projects = [], ...others } = saved
    this.projects = projects.filter(isEntry) as ProjectRecord[]
    this.workspaces = workspaces.filter(isEntry) as WorkspaceRecord[]
    this.activeWorkspace = typeof activeWorkspace === "string" ? activeWorkspace : ""
    this.#others = others
    this.#guardFolders()
    const lost = projects.length - this.projects.length + workspaces.length - this.workspaces.length
    if (lost > 0) {
      await copyAppState(this.#file, `[projects] dropped ${lost} entries of projects.json without an id and a folder`)
    }
    if (typeof root === "string" && root) this.root = resolve(root)
  }

  /** People hear of a failure, and nothing waits for it: the app starts also on a full disk. */
  #keepSpare(text: string): void {
    serial(this.#file, () => writeAppState(this.#spare, text)).catch(() => {})
  }

  /** Saves everything as it is now; saves land in the order they were made. */
  save(): Promise<void> {
    this.#guardFolders()
    const { root, activeWorkspace, workspaces, projects } = this
    const text = JSON.stringify({ root, activeWorkspace, workspaces, projects, ...this.#others }, null, 2)
    return serial(this.#file, () => writeAppState(this.#file, text))
  }

  #guardFolders(): void {
    for (const { dir } of this.projects) guardHome(dir)
  }

  /** Ends when every save until now is on disk. */
  landed(): Promise<void> {
    return serial(this.#file, () => {})
  }

  /** Finds a project by its id, its folder, or its folder's name when no other has that name. */
  findProject(given: string): ProjectRecord | undefined {
    const found = this.projects.find(({ id, dir }) => id === given || (isAbsolute(given) && dir === resolve(given)))
    const named = this.projects.filter(({ dir }) => basename(dir) === given)
    return found ?? (named.length === 1 ? named[0] : undefined)
  }

  project(given: string): ProjectRecord {
    const found = this.findProject(given)
    if (found) return found
    throw new Failure("not-found", "Pelmor doesn't know this project any more. Open it again from its folder.", {
      forAgents: `"${given}" is the id or folder of no project. Use projects to list them.`,
    })
  }

  /** Finds a workspace by its id or its exact name. */
  workspace(given: string): WorkspaceRecord {
    const found = this.workspaces.find(({ id, name }) => id === given || name === given)
    if (found) return found
    throw new Failure("not-found", "Pelmor doesn't know this workspace any more. Open its folder again.", {
      forAgents: `"${given}" is the id or name of no workspace. Use the workspace tool to list them.`,
    })
  }
}

interface SavedRegistry extends Record<string, unknown> {
  workspaces?: unknown[]
  projects?: unknown[]
}

function isSavedRegistry(value: unknown): value is SavedRegistry {
  if (!isRecord(value)) return false
  return [value.workspaces, value.projects].every((list) => list === undefined || Array.isArray(list))
}

/** A registry may have been edited by hand. */
function isEntry(entry: unknown): boolean {
  return isRecord(entry) && typeof entry.id === "string" && typeof entry.dir === "string"
}

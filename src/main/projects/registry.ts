import { homedir } from "node:os"
import { basename, isAbsolute, join, resolve } from "node:path"
import { Failure } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { readAppState, writeAppState } from "../files/app-state"
import { serial } from "../files/serial"
import { log } from "../log/log"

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
  readonly #file: string

  constructor(profile: string) {
    this.#file = join(profile, "projects.json")
  }

  /** Reads what was saved; tells whether a projects folder was named in it. */
  async load(): Promise<boolean> {
    const file = await readAppState<unknown>(this.#file, {})
    const saved = isRecord(file) ? file : {}
    this.projects = records<ProjectRecord>(saved.projects, "project")
    this.workspaces = records<WorkspaceRecord>(saved.workspaces, "workspace")
    this.activeWorkspace = typeof saved.activeWorkspace === "string" ? saved.activeWorkspace : ""
    if (typeof saved.root !== "string" || !saved.root) return false
    this.root = resolve(saved.root)
    return true
  }

  /** Saves everything as it is now; saves land in the order they were made. */
  save(): Promise<void> {
    const { root, activeWorkspace, workspaces, projects } = this
    const text = JSON.stringify({ root, activeWorkspace, workspaces, projects }, null, 2)
    return serial(this.#file, () => writeAppState(this.#file, text))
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
    throw new Failure("not-found", `Unknown project "${given}"; use projects to list available projects.`)
  }

  /** Finds a workspace by its id or its exact name. */
  workspace(given: string): WorkspaceRecord {
    const found = this.workspaces.find(({ id, name }) => id === given || name === given)
    if (found) return found
    throw new Failure("not-found", `Unknown workspace "${given}"; use the workspace tool to list them.`)
  }
}

/** A registry may have been edited by hand; an entry without an id and a folder names nothing. */
function records<T extends { id: string; dir: string }>(raw: unknown, kind: string): T[] {
  const entries = Array.isArray(raw) ? raw : []
  const usable = entries.filter((entry) => typeof entry?.id === "string" && typeof entry?.dir === "string")
  const dropped = entries.length - usable.length
  if (dropped > 0)
    log("warn", `[projects] dropped ${dropped} ${kind} entries of projects.json without an id and a folder`)
  return usable
}

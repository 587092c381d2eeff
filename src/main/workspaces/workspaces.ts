import { EventEmitter } from "node:events"
import { isAbsolute, join, resolve } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { counted } from "../../shared/numbers"
import {
  type Label,
  type LabelChange,
  type LabelColor,
  type LabelEntry,
  planLabels,
  relabel,
} from "../../shared/plan/labels"
import { DEFAULT_PUBLISH_TIME, validTime } from "../../shared/plan/publish-date"
import { folderName, freeFolder } from "../files/folders/folder-name"
import { closeToOthers } from "../files/folders/private-folder"
import { exists, makeFolder } from "../files/paths"
import { serial } from "../files/serial"
import { log } from "../log/log"
import { newRecordId } from "../registry/record-id"
import { type ProjectRecord, Registry, type WorkspaceRecord } from "../registry/registry"
import { type LinkedAccount, type Platform, parseAccount, withAccount, withoutAccount } from "./accounts"
import { type MovedRoot, moveOldDefaultRoot } from "./move-root"
import { cleanIcon, cleanName } from "./names"
import { Plans } from "./plans"
import {
  ensureWorkspaceFiles,
  FIRST_WORKSPACE,
  readMeta,
  renameUntouchedIdentity,
  sharedPaths,
  updateMeta,
  workspacePaths,
  writeIdentity,
} from "./workspace-files"

// A workspace is a channel or a brand: a folder with its projects and with what makes its videos its own. Every project
// belongs to one, and one is open. Operations find a workspace by its id or its exact name.

export interface WorkspaceInfo extends WorkspaceRecord {
  active: boolean
  /** How many projects belong to it. */
  projects: number
}

/** A new list of labels, or how to make it of the one that stands. */
type NewLabels = readonly LabelEntry[] | ((labels: Label[]) => LabelEntry[])

interface LabelsChanged {
  labels: Label[]
  /** How many projects carry other labels now. */
  updated: number
  /** The names of the projects that could not be rewritten and keep their labels. */
  skipped: string[]
}

interface WorkspaceEvents {
  /** The list of workspaces, or the files of one. */
  changed: []
  /** Which workspace a project belongs to or which is open, or the labels in plans. */
  projects: []
}

export class Workspaces extends EventEmitter<WorkspaceEvents> {
  readonly registry: Registry
  readonly plans = new Plans()
  /** Set when this start moved the old default folder: paths that are kept elsewhere follow it. */
  movedRoot: MovedRoot | null = null

  constructor(profile: string) {
    super()
    this.registry = new Registry(profile)
  }

  /** Reads what the last run left, once and before anything else. */
  async load(): Promise<void> {
    await this.registry.load()
    this.movedRoot = await moveOldDefaultRoot(this.registry)
    await this.#prepare()
  }

  /** Gives every project a workspace that exists, and every workspace its files. */
  async #prepare(): Promise<void> {
    const { registry } = this
    const shared = sharedPaths(registry.root)
    const before = JSON.stringify(registry)
    if (registry.workspaces.length === 0) {
      const first = await this.#record(FIRST_WORKSPACE, "")
      await ensureWorkspaceFiles(first, join(shared.memory, "MEMORY.md"))
      registry.workspaces.push(first)
    }
    if (!this.#lists(registry.activeWorkspace)) registry.activeWorkspace = registry.workspaces[0]!.id
    for (const project of registry.projects) {
      if (!this.#lists(project.workspace)) project.workspace = registry.activeWorkspace
    }
    for (const workspace of registry.workspaces) {
      await ensureWorkspaceFiles(workspace).catch((error) =>
        log("warn", `[workspaces] could not prepare ${workspace.dir}: ${error.message}`),
      )
    }
    // What agents remember of the person may have lain open.
    const memories = [shared, ...registry.workspaces.map(({ dir }) => workspacePaths(dir))]
    await Promise.all(memories.map(({ memory }) => closeToOthers(memory)))
    await makeFolder(shared.assets).catch((error) =>
      log("warn", `[libraries] could not make the shared assets folder: ${error.message}`),
    )
    if (JSON.stringify(registry) !== before) await registry.save()
  }

  list(): WorkspaceInfo[] {
    const { workspaces, projects, activeWorkspace } = this.registry
    return workspaces.map((workspace) => ({
      ...workspace,
      active: workspace.id === activeWorkspace,
      projects: projects.filter((project) => project.workspace === workspace.id).length,
    }))
  }

  get(workspace: string): WorkspaceRecord {
    return this.registry.workspace(workspace)
  }

  dirs(): string[] {
    return this.registry.workspaces.map(({ dir }) => dir)
  }

  /** The open one; none only before the registry is loaded. */
  current(): WorkspaceRecord | undefined {
    const { workspaces, activeWorkspace } = this.registry
    return workspaces.find(({ id }) => id === activeWorkspace) ?? workspaces[0]
  }

  /** The workspace of a project; for anything that names none, the open one. */
  of(project = ""): WorkspaceRecord | undefined {
    const home = project ? this.registry.findProject(project)?.workspace : undefined
    return this.registry.workspaces.find(({ id }) => id === home) ?? this.current()
  }

  /** Makes a workspace, or adds back a folder that was one; it is not opened. One at a time, so that no two get one folder. */
  create(name: string, { icon, dir }: { icon?: string; dir?: string } = {}): Promise<WorkspaceRecord> {
    return serial(`workspaces#${this.registry.root}`, async () => {
      if (dir !== undefined) this.#checkFolder(dir)
      const known = dir === undefined ? null : await readMeta(dir)
      const workspace = await this.#record(known?.name || name, icon ?? known?.icon ?? "", dir)
      await ensureWorkspaceFiles(workspace)
      this.registry.workspaces.push(workspace)
      await this.#saved("changed")
      return workspace
    })
  }

  /** Its folder keeps its name, so that paths which agents and backups know stay true. */
  async update(given: string, patch: { name?: string; icon?: string }): Promise<WorkspaceRecord> {
    const workspace = this.registry.workspace(given)
    const old = workspace.name
    const name = patch.name === undefined ? old : cleanName(patch.name)
    const icon = patch.icon === undefined ? workspace.icon : cleanIcon(patch.icon)
    await updateMeta(workspace, () => ({ set: { name, icon }, result: undefined }))
    if (name !== old) await renameUntouchedIdentity(workspace.dir, old, name)
    Object.assign(workspace, { name, icon })
    await this.#saved("changed")
    return workspace
  }

  async open(given: string): Promise<WorkspaceRecord> {
    const workspace = this.registry.workspace(given)
    if (workspace.id !== this.registry.activeWorkspace) {
      this.registry.activeWorkspace = workspace.id
      await this.#saved("changed", "projects")
    }
    return workspace
  }

  /** The project's folder stays where it is. */
  async moveProject(given: string, workspace: string): Promise<ProjectRecord> {
    const project = this.registry.project(given)
    project.workspace = this.registry.workspace(workspace).id
    await this.#saved("changed", "projects")
    return project
  }

  /** Takes a workspace off the list; its folder stays on disk and can be added back. */
  async remove(given: string): Promise<void> {
    const { registry } = this
    const { id } = registry.workspace(given)
    const refusal = this.removeRefusal(given)
    if (refusal) throw invalidInput(refusal)
    registry.workspaces = registry.workspaces.filter((workspace) => workspace.id !== id)
    if (registry.activeWorkspace === id) registry.activeWorkspace = registry.workspaces[0]!.id
    await this.#saved("changed", "projects")
  }

  /** Why a workspace cannot be removed now; null when it can. */
  removeRefusal(given: string): string | null {
    const { id, name } = this.registry.workspace(given)
    if (this.registry.workspaces.length === 1) {
      return "Pelmor needs at least one workspace; create another before removing this one."
    }
    const count = this.registry.projects.filter(({ workspace }) => workspace === id).length
    if (count === 0) return null
    return `${name} still has ${counted(count, "project")}. Move or remove them first.`
  }

  async setIdentity(given: string, content: unknown, before?: string): Promise<WorkspaceRecord> {
    const workspace = this.registry.workspace(given)
    await writeIdentity(workspace.dir, content, before)
    this.emit("changed")
    return workspace
  }

  async linkAccount(given: string, input: unknown, platform?: Platform): Promise<LinkedAccount> {
    const workspace = this.registry.workspace(given)
    const account = parseAccount(input, platform)
    await updateMeta(workspace, ({ accounts }) => ({
      set: { accounts: withAccount(accounts, account) },
      result: undefined,
    }))
    this.emit("changed")
    return account
  }

  async unlinkAccount(given: string, url: string, platform?: Platform): Promise<void> {
    await updateMeta(this.registry.workspace(given), ({ accounts }) => {
      const left = withoutAccount(accounts, url, platform)
      return { set: left.length < accounts.length ? { accounts: left } : {}, result: undefined }
    })
    this.emit("changed")
  }

  /** When its projects' date-only publish dates go out, as "HH:MM". */
  async publishTime(given: string): Promise<string> {
    const meta = await readMeta(this.registry.workspace(given).dir)
    return meta?.publishTime ?? DEFAULT_PUBLISH_TIME
  }

  async setPublishTime(given: string, time: string): Promise<void> {
    if (!validTime(time)) {
      throw invalidInput(`"${time}" is not a time of day; pass one such as ${DEFAULT_PUBLISH_TIME}.`)
    }
    await updateMeta(this.registry.workspace(given), () => ({ set: { publishTime: time }, result: undefined }))
  }

  async labels(given: string): Promise<Label[]> {
    return (await readMeta(this.registry.workspace(given).dir))?.labels ?? []
  }

  /** A label that is renamed or removed changes in the plans of the workspace's projects too. */
  async setLabels(given: string, next: NewLabels): Promise<LabelsChanged> {
    const workspace = this.registry.workspace(given)
    return serial(`labels:${workspace.dir}`, async () => {
      const change = await updateMeta(workspace, ({ labels = [] }) => {
        const result = planLabels(labels, typeof next === "function" ? next(labels) : next)
        return { set: { labels: result.labels }, result }
      })
      const projects = await this.#relabelProjects(workspace.id, change)
      this.emit("changed")
      this.emit("projects")
      return { labels: change.labels, ...projects }
    })
  }

  /** Without a colour the label takes the next free one. */
  addLabel(given: string, name: string, color?: LabelColor): Promise<LabelsChanged> {
    return this.setLabels(given, (labels) => [...labels, { name, color }])
  }

  updateLabel(given: string, name: string, patch: Partial<Label>): Promise<LabelsChanged> {
    return this.setLabels(given, (labels) => {
      if (!labels.some((label) => label.name === name)) {
        throw new Failure("not-found", `There is no label "${name}" in this workspace.`)
      }
      return labels.map((label) => (label.name === name ? { ...label, ...patch, from: name } : label))
    })
  }

  removeLabel(given: string, name: string): Promise<LabelsChanged> {
    return this.setLabels(given, (labels) => labels.filter((label) => label.name !== name))
  }

  async #relabelProjects(workspace: string, change: LabelChange): Promise<Omit<LabelsChanged, "labels">> {
    let updated = 0
    const skipped: string[] = []
    if (change.renamed.size === 0 && change.removed.size === 0) return { updated, skipped }
    for (const project of this.registry.projects.filter((project) => project.workspace === workspace)) {
      try {
        if (!(await exists(project.dir))) continue
        const { isWritten } = await this.plans.rewrite(project, ({ labels }) => {
          if (!Array.isArray(labels)) return undefined
          const names = relabel(
            labels.filter((name) => typeof name === "string"),
            change,
          )
          return { labels: names.length > 0 ? names : undefined }
        })
        if (isWritten) updated++
      } catch (error) {
        skipped.push(project.name)
        log("warn", `[plan] could not update the labels of ${project.dir}: ${(error as Error).message}`)
      }
    }
    return { updated, skipped }
  }

  /** A record for a folder that is given, or for a new one in the projects folder. */
  async #record(given: string, icon: string, dir?: string): Promise<WorkspaceRecord> {
    const name = cleanName(given)
    const isListed = (path: string) => this.registry.workspaces.some((workspace) => workspace.dir === path)
    const folder = dir ?? (await freeFolder(this.registry.root, folderName(name), isListed))
    return { id: newRecordId(), name, icon: cleanIcon(icon), dir: resolve(folder), createdAt: Date.now() }
  }

  #checkFolder(dir: string): void {
    if (!isAbsolute(dir)) throw invalidInput("Pass the workspace folder as an absolute path.")
    if (this.registry.workspaces.some((workspace) => workspace.dir === resolve(dir))) {
      throw invalidInput(`${dir} is already a workspace; switch to it, or pick another folder.`)
    }
  }

  #lists(workspace: string | undefined): boolean {
    return this.registry.workspaces.some(({ id }) => id === workspace)
  }

  async #saved(...events: (keyof WorkspaceEvents)[]): Promise<void> {
    await this.registry.save()
    for (const event of events) this.emit(event)
  }
}

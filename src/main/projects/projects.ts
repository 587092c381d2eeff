import { EventEmitter } from "node:events"
import { dirname, resolve } from "node:path"
import { Failure } from "../../shared/failure"
import type { Plan, PlanPatch } from "../../shared/plan/plan"
import type { Edit, EditResult } from "../../shared/source/edits"
import type { UndoState } from "../../shared/source/undo-state"
import type { Rewrite } from "../files/changes/rewrites"
import { makeFolder } from "../files/paths"
import { removeStaleTemps } from "../files/writing/write-file"
import type { ProjectRecord, ProjectSummary, Registry, WorkspaceRecord } from "../registry/registry"
import type { Plans } from "../workspaces/plans"
import type { Workspaces } from "../workspaces/workspaces"
import type { Emit, ProjectEvents, ProjectLibrary } from "./events"
import { changeTexts } from "./history/change-texts"
import { type EditOptions, editSource } from "./history/edit-source"
import { jump } from "./history/jump"
import type { UndoStep } from "./history/undo-history"
import { rewrite, type TextWritten, type WriteOptions, writeText } from "./history/whole-files"
import { cloudSyncWarning } from "./new/cloud-sync"
import type { Frame } from "./new/starter"
import { type ListPlace, type OpenOptions, ProjectList, type ProjectRow } from "./project-list"
import type { ProjectState } from "./project-state"
import { ProjectStates } from "./project-states"
import type { FolderRenamed } from "./rename-folder"
import type { NumberedBuild } from "./source/builds"
import type { OutsideWriter, ReadOptions, SeenEdits } from "./source/user-edits"
import type { ViewState } from "./view-state"

interface ProjectsPlace extends ListPlace {
  workspaces: Workspaces
}

/**
 * The app's one way to its projects: an index of what can be done with them, each concern in a module of its own. A
 * project is named by its id, its folder, or a folder name that no other project has.
 */
export class Projects extends EventEmitter<ProjectEvents> {
  /** What the editor remembers of elements beside their source; set by the app. */
  view: ViewState | undefined
  /** The projects' asset libraries; set by the app. */
  assetLibrary: ProjectLibrary | undefined
  /** Tells which agent outside the app is at work on a project; set by the app. */
  outsideWriter: (project: string) => OutsideWriter | undefined = () => undefined
  /** Tells of all agents that may be writing it; set by the app. */
  outsideWriters: (project: string) => readonly OutsideWriter[] = () => []
  /** Tells whether an export needs the project's folder where it is; set by the app. */
  isExported: (project: string) => boolean = () => false

  readonly #registry: Registry
  readonly #plans: Plans
  readonly #states: ProjectStates
  readonly #list: ProjectList
  readonly #workspaces: Workspaces

  constructor({ workspaces, ...place }: ProjectsPlace) {
    super()
    const emit: Emit = (event, ...detail) => void this.emit(event, ...(detail as never))
    this.#workspaces = workspaces
    this.#registry = workspaces.registry
    this.#plans = workspaces.plans
    this.#states = new ProjectStates({
      emit,
      outsideWriter: (project) => this.outsideWriter(project),
      outsideWriters: (project) => this.outsideWriters(project),
      workspaceDir: (project) => this.workspaceOf(project)?.dir,
      folderGone: (project) => void this.#list.follow(project),
      library: () => this.assetLibrary,
      planChanged: (dir) => this.#takeInPlans([dir]),
    })
    this.#list = new ProjectList(this.#registry, this.#states, this.#plans, place, emit)
    workspaces.on("projects", () => this.emit("list"))
  }

  /** Reads what the last run left, once and before anything else. */
  async load(): Promise<void> {
    await this.#workspaces.load()
    // The first list is asked for soon. Nobody waits for a drive that doesn't answer.
    void this.#list.rows()
    // A copy that was being made as the last run ended can be as large as its film.
    for (const holder of new Set(this.dirs().map(dirname))) void removeStaleTemps(holder)
  }

  // Which projects there are

  get records(): readonly ProjectRecord[] {
    return this.#registry.projects
  }

  /** The projects folder. */
  get rootDir(): string {
    return this.#registry.root
  }

  async setRoot(folder: string): Promise<void> {
    this.#registry.root = resolve(folder)
    await makeFolder(this.rootDir)
    await this.#registry.save()
  }

  ids(): string[] {
    return this.records.map(({ id }) => id)
  }

  dirs(): string[] {
    return this.records.map(({ dir }) => dir)
  }

  get(project: string): ProjectRecord {
    return this.#registry.project(project)
  }

  list(): Promise<ProjectRow[]> {
    return this.#list.rows()
  }

  async create(
    name: string,
    { workspace, parent, ...frame }: Partial<Frame> & { workspace?: string; parent?: string } = {},
  ): Promise<ProjectRecord> {
    const home = workspace === undefined ? this.#workspaces.current() : this.#workspaces.get(workspace)
    return this.#list.create(name, home, parent, frame)
  }

  open(folder: string, options: OpenOptions = {}): Promise<ProjectRecord> {
    return this.#list.open(folder, options)
  }

  async touch(project: string): Promise<void> {
    return this.#list.touch(this.get(project))
  }

  async setSummary(project: string, seen: Partial<ProjectSummary>): Promise<void> {
    return this.#list.setSummary(this.get(project), seen)
  }

  async renameProject(project: string, name: string): Promise<FolderRenamed & { record: ProjectRecord }> {
    const record = this.get(project)
    return this.#list.rename(record, name, () => this.isExported(record.id))
  }

  async remove(project: string, deleteFiles = false): Promise<void> {
    await this.#list.remove(this.get(project), deleteFiles)
  }

  /** What to say of a folder that the system's cloud storage syncs; null for any other. */
  cloudSyncWarning(folder: string): string | null {
    return cloudSyncWarning(folder, this.rootDir)
  }

  // One project's source

  state(project: string): ProjectState {
    return this.#states.of(this.get(project))
  }

  watch(project: string, { isShown = false } = {}): void {
    const record = this.get(project)
    this.#states.watch(record, isShown)
    this.emit("watched", record.id)
  }

  /** Stops watching a project. */
  close(project: string): void {
    this.state(project).close()
  }

  closeAll(): void {
    this.#states.closeAll()
  }

  /** Ends when all edits that were asked for until now are on disk, and the list of projects with them. */
  async landed(): Promise<void> {
    await this.#states.landed()
    await this.#registry.landed()
  }

  async compile(project: string, force = false): Promise<NumberedBuild> {
    const { id } = this.get(project)
    for (;;) {
      const state = this.state(id)
      const build = await state.builds.compile(force)
      // If its folder was renamed meanwhile, it was looked for in vain.
      if (build.ok || !state.hasEnded) return build
    }
  }

  /** Fails with what the compiler says of a project that can't be drawn. */
  async ensureCompiles(project: string): Promise<void> {
    const { ok, error } = await this.compile(project)
    if (ok) return
    const why = "The project failed to compile, so nothing was rendered (fix the source and retry):"
    throw new Failure("failed", `${why}\n${error}`, { doesNotCompile: true })
  }

  async settle(project: string): Promise<void> {
    return this.state(project).settle()
  }

  edit(project: string, edits: readonly Edit[], options: EditOptions = {}): Promise<EditResult> {
    return this.#inTurn("historyTurn", project, (state) => editSource(state, this.view, edits, options))
  }

  /** Changes texts all over the project as one undo step, those for which `change` gives another one. */
  changeTexts(project: string, label: string, change: (path: string, text: string) => string): Promise<void> {
    return this.#inTurn("historyTurn", project, (state) => changeTexts(state, label, change))
  }

  /** Works while nothing else in the app edits these projects, so that what they name stays as it is read. */
  whileStill<T>(projects: readonly string[], work: () => Promise<T>): Promise<T> {
    // In one order for all who ask, or two of them could wait for each other.
    return [...projects].sort().reduce((next, id) => () => this.state(id).historyTurn(next), work)()
  }

  undo(project: string, redo = false): Promise<boolean> {
    return this.jump(project, redo ? 1 : -1)
  }

  jump(project: string, steps: number): Promise<boolean> {
    return this.#inTurn("historyTurn", project, (state) => jump(state, this.view, steps))
  }

  undoState(project: string): UndoState {
    return this.state(project).history.state()
  }

  pushStep(project: string, step: UndoStep): void {
    this.state(project).history.push(step)
  }

  rewrite(project: string, rewrites: readonly Rewrite[]): Promise<void> {
    return this.#inTurn("historyTurn", project, (state) => rewrite(state, rewrites))
  }

  writeText(
    project: string,
    path: string,
    next: string | ((onDisk: string | null) => string),
    options: WriteOptions = {},
  ): Promise<TextWritten> {
    return this.#inTurn("sourceTurn", project, (state) => writeText(state, path, next, options))
  }

  userEditsSince(project: string, since?: number, options?: ReadOptions): SeenEdits {
    return this.state(project).userEdits.since(since, options)
  }

  userEditSeq(project: string): number {
    return this.state(project).userEdits.position()
  }

  userEditedSince(project: string, position: number): Set<string> | null {
    return this.state(project).userEdits.editedSince(position)
  }

  markVersioned(project: string): void {
    this.state(project).userEdits.markVersioned()
  }

  outsideSinceVersion(project: string): boolean {
    return this.state(project).userEdits.outsideSinceVersion()
  }

  // Plans

  async plan(project: string): Promise<Plan | undefined> {
    return this.#plans.planOf(this.get(project).dir)
  }

  async setPlan(project: string, patch: PlanPatch): Promise<Plan> {
    const record = this.get(project)
    const home = this.workspaceOf(record.id)
    const plan = await this.#plans.set(record, patch, home ? await this.#workspaces.labels(home.id) : [])
    this.emit("list")
    return plan
  }

  /** Takes in plans that were edited by hand; tells whether one was. */
  refreshPlans(): Promise<boolean> {
    return this.#takeInPlans(this.dirs())
  }

  // Their workspaces

  /** The workspace of a project; without a known project the open one. */
  workspaceOf(project?: string): WorkspaceRecord | undefined {
    return this.#workspaces.of(project)
  }

  newProjectDir(): string {
    return this.#workspaces.current()?.dir ?? this.rootDir
  }

  /** Works on a project in its turn. If its folder was renamed while the work waited, it goes to the new one. */
  async #inTurn<T>(
    turn: "historyTurn" | "sourceTurn",
    project: string,
    work: (state: ProjectState) => Promise<T>,
  ): Promise<T> {
    const { id } = this.get(project)
    for (;;) {
      const state = this.state(id)
      const done = await state[turn](async () => (state.hasEnded ? undefined : { result: await work(state) }))
      if (done) return done.result
    }
  }

  async #takeInPlans(dirs: readonly string[]): Promise<boolean> {
    const changes = await Promise.all(dirs.map((dir) => this.#plans.hasChanged(dir)))
    const isAny = changes.includes(true)
    if (isAny) this.emit("list")
    return isAny
  }
}

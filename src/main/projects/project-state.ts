import { existsSync } from "node:fs"
import { isAbsolute, join, relative } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { bundleProject, type CompileResult, compileProject, type ProjectBundle } from "../compiler/compile"
import { changedInThread } from "../compiler/thread-calls"
import { finishJournal, settleMoves } from "../files/changes/journal"
import { sha1 } from "../files/content/sums"
import { type TreeWatch, watchTree } from "../files/folders/watch-tree"
import { ifUnreadable } from "../files/if-missing"
import { requireFolder } from "../files/project/missing-folder"
import { packageTurn } from "../files/project/package-json"
import { serial } from "../files/serial"
import { removeStaleTemps } from "../files/writing/write-file"
import { log } from "../log/log"
import type { ProjectRecord } from "../registry/registry"
import type { Emit, ProjectLibrary } from "./events"
import { UndoHistory } from "./history/undo-history"
import { Builds } from "./source/builds"
import { changedPart, SOURCE_FILE, USER_EDIT_FILE } from "./source/file-kinds"
import { awaitReturn } from "./source/folder-return"
import { findFile, KnownFiles, readText } from "./source/known-files"
import { LatestChanges } from "./source/latest-changes"
import { skippedPath } from "./source/listing"
import { Notices } from "./source/notices"
import { SharedFiles } from "./source/shared-files"
import type { EditSource, OutsideWriter, UserEditLog } from "./source/user-edits"

const LAND_MS = 150

/** A file that is away for longer was removed. */
const GONE_MS = 300

/** Whoever asks right after a save overtakes its event. */
const EVENT_MS = 1000

export interface ProjectSurroundings {
  emit: Emit
  /** The agent that is most likely at work on a project. */
  outsideWriter(project: string): OutsideWriter | undefined
  /** All agents that may be writing it. */
  outsideWriters(project: string): readonly OutsideWriter[]
  /** The folder of the project's workspace. */
  workspaceDir(project: string): string | undefined
  library(): ProjectLibrary | undefined
  /** Hears that the folder of a project that is watched is no longer there. */
  folderGone(project: ProjectRecord): void
  /** Hears that the project's package.json changed. */
  planChanged(dir: string): void
}

/**
 * One project while the app runs. Its source changes from three sides, the app, agents and people, and this is where
 * each change on disk is told apart, noted for agents, kept out of the history's way and built.
 */
export class ProjectState {
  /** Every path that is kept here lies in this folder; a project that moves gets a new state. */
  readonly dir: string
  readonly files = new KnownFiles()
  history = new UndoHistory()
  readonly builds: Builds
  /** Set once the project is removed or has moved: nothing is told of it any more. */
  hasEnded = false

  /** Ends when no edit of the last run is left half made. */
  readonly #whole: Promise<void>
  readonly #latest = new LatestChanges()
  readonly #notices: Notices
  readonly #shared = new SharedFiles((path) => void this.onFileChange(path))
  /** Changed files that wait for their turn to be looked at. */
  readonly #arriving = new Map<string, Promise<void>>()
  #watches: { close(): void }[] = []
  /** Waits for the folder while it is away. */
  #absence: { close(): void } | undefined
  /** When the watcher last told of a change of the source, or began to. */
  #toldAt = Number.NEGATIVE_INFINITY

  constructor(
    readonly record: ProjectRecord,
    readonly surroundings: ProjectSurroundings,
    readonly userEdits: UserEditLog,
  ) {
    this.dir = record.dir
    this.#whole = this.sourceTurn(() => finishJournal(this.dir))
    this.#notices = new Notices((event) => surroundings.emit(event, record.id))
    this.builds = new Builds({
      bundle: () => this.#bundle(),
      build: (bundle) => this.#build(bundle),
      catchUp: (latest) => this.#catchUp(latest),
      announce: (result) => {
        if (!this.hasEnded) surroundings.emit("compiled", record.id, result)
      },
      failed: (error) => log("warn", `[compile] ${record.dir}: ${error.message}`),
    })
  }

  get #workspace(): string | undefined {
    return this.surroundings.workspaceDir(this.record.id)
  }

  get isWatched(): boolean {
    return this.#watches.length > 0
  }

  /** Whether it is watched, or will be once its folder is back. */
  get isFollowed(): boolean {
    return this.isWatched || this.#absence !== undefined
  }

  /** Edits and undo steps take turns, so that a step is in the history before anything can move past it. */
  historyTurn<T>(work: () => Promise<T>): Promise<T> {
    return serial(`${this.dir}#history`, async () => {
      await this.#whole
      try {
        return await work()
      } finally {
        await settleMoves(this.dir)
      }
    })
  }

  /** Every write of the project's source takes this turn; the edit engine and the compiler do so themselves. */
  sourceTurn<T>(work: () => Promise<T>): Promise<T> {
    return serial(this.dir, work)
  }

  watch(): void {
    if (this.isWatched || this.hasEnded) return
    const wasAway = this.#absence !== undefined
    if (wasAway && !existsSync(this.dir)) return
    this.#endAbsence()
    void removeStaleTemps(this.dir)
    const tree: TreeWatch = watchTree(
      this.dir,
      (path) => this.onPath(path),
      (error) => {
        log("warn", `[watch] ${this.dir}: ${error.message}; watching stopped`)
        this.close()
        if (existsSync(this.dir)) return
        this.#absence = awaitReturn(this.dir, () => this.watch())
        this.surroundings.folderGone(this.record)
      },
    )
    const links = this.surroundings.library()?.watch(this.record.id, () => this.#notices.tell("assets"))
    this.#watches = links ? [tree, links] : [tree]
    this.#followShared(this.builds.latest?.digests)
    this.#toldAt = performance.now()
    // Nobody told what happened meanwhile.
    if (wasAway) this.scheduleCompile()
    else if (this.builds.latest) void this.builds.compile().catch(() => {})
  }

  /** Stops watching. What is known of the project stays, and the next build catches up with the disk. */
  close(): void {
    for (const watch of this.#watches) watch.close()
    this.#watches = []
    this.#shared.close()
    this.#endAbsence()
    this.#notices.cancel()
    this.builds.cancel()
  }

  end(): void {
    this.hasEnded = true
    this.close()
  }

  /** Lets the app's own writes land, with the build that they brought about. */
  async settle(): Promise<void> {
    await sleep(LAND_MS)
    for (const path of await this.files.changed(SOURCE_FILE)) await this.onFileChange(path)
    if (this.builds.isDue) await this.builds.compile().catch(() => {})
  }

  /** The watcher's word that something changed at a path, which is relative to the folder. */
  onPath(path: string): void {
    if (!skippedPath(path)) this.#notices.tellAfterBurst("files")
    const part = changedPart(path)
    if (part === "skills" || part === "assets" || part === "script") this.#notices.tell(part)
    if (part === "plan") this.surroundings.planChanged(this.dir)
    const file = join(this.dir, path)
    if (part === "plan" || part === "other" ? this.isSource(path) : part !== "nothing" && this.#isRead(path)) {
      this.#toldAt = performance.now()
      void this.onFileChange(file)
      // Other texts that the person writes in the app, such as the script, change nothing of the film.
    } else if (part !== "nothing" && this.files.textOf(file) !== undefined) void this.onFileChange(file, false)
  }

  /** Whether a change of the file changes the build: source, and whatever else the latest build read. */
  isSource(path: string): boolean {
    return SOURCE_FILE.test(path) || this.#isRead(path)
  }

  /** Whether the latest build read the file, or may have looked for it. */
  #isRead(path: string): boolean {
    const { digests = {}, lacksFile = false } = this.builds.latest ?? {}
    return lacksFile || Object.hasOwn(digests, path.replaceAll("\\", "/"))
  }

  /** Looks at a file in the turn of those who write it, so that a write of the app is never met half way. */
  onFileChange(path: string, changesFilm = true): Promise<void> {
    const arriving = this.#arriving.get(path)
    if (arriving) return arriving
    const look = async () => {
      this.#arriving.delete(path)
      const found = await findFile(path).catch((error) => {
        // What can't be read now hasn't gone, and the build looks at it again.
        if (changesFilm) this.scheduleCompile()
        return ifUnreadable(undefined)(error)
      })
      if (!found || this.files.has(path, found)) return
      // While the whole folder is away, nothing in it has changed.
      if (found.text === undefined && !existsSync(join(this.dir, "package.json"))) return
      if (found.text !== undefined) this.noteOutside(path, found.text)
      else this.#noteGone(path)
      this.files.note(path, found)
      this.history.forgetOver(path)
      if (changesFilm) this.scheduleCompile()
    }
    const isPackage = path === join(this.dir, "package.json")
    const looked = this.sourceTurn(() => (isPackage ? packageTurn(this.dir, look) : look()))
    this.#arriving.set(path, looked)
    return looked
  }

  /** Takes in a text that came from outside the app, whether or not an event told of it. */
  noteOutside(path: string, text: string): void {
    const before = this.files.textOf(path)
    if (before === undefined || before === text || this.files.has(path, { digest: sha1(text) })) return
    const writer = this.surroundings.outsideWriter(this.record.id)
    this.#tellAgents(path, before, text, writer ? "agent" : "external", writer)
    this.files.saw(path, text)
    this.tellOverwrite(path, before, text, this.history.hasEdits(path))
    this.#latest.note(path, { before, after: text, by: this.surroundings.outsideWriters(this.record.id) })
    this.history.forgetOver(path)
  }

  /** Many programs remove a file before they write the new one. */
  #noteGone(path: string): void {
    const before = this.files.textOf(path)
    if (before === undefined) return
    const endsUndo = this.history.hasEdits(path)
    setTimeout(() => {
      if (!this.hasEnded && !existsSync(path) && existsSync(this.dir)) this.tellOverwrite(path, before, null, endsUndo)
    }, GONE_MS).unref()
  }

  /** Tells what others lose by a whole text that an agent wrote, perhaps from an older one. */
  tellOverwrite(path: string, before: string, after: string | null, endsUndo = false): void {
    const by = this.surroundings.outsideWriters(this.record.id)
    const file = relative(this.dir, path).replaceAll("\\", "/")
    const lost = this.#latest.takeLost(by, path, after, file)
    if (lost || endsUndo) this.surroundings.emit("overwritten", this.record.id, { file, before, after, lost, by })
  }

  /** Notes a text that the app writes itself, before it lands. */
  noteContent(path: string, text: string): void {
    this.files.note(path, { digest: sha1(text), text })
  }

  /** Notes whose a change is that was made in the app: the person's, or an agent's by one of its tools. */
  noteChange(path: string, before: string, after: string, agent = false): void {
    const by = agent ? this.surroundings.outsideWriters(this.record.id) : "person"
    this.#latest.note(path, { before, after, by })
  }

  /** Hears of each text of an all-or-nothing write, just before it lands. */
  readonly expectWrite = (path: string, text: string | null): void => this.files.expect(path, text)

  /** Notes an edit made in the app. The editor shows a `silent` one already, so it brings about no build. */
  markSelf(path: string, text: string, { agent = false, silent = false } = {}): void {
    const before = this.files.textOf(path)
    this.noteContent(path, text)
    if (before !== undefined) this.noteChange(path, before, text, agent)
    if (!agent && before !== undefined) this.#tellAgents(path, before, text, "editor")
    if (silent) this.builds.markStale()
    else this.scheduleCompile(true)
  }

  scheduleCompile(isWhole = false): void {
    if (!this.hasEnded) this.builds.schedule(isWhole)
  }

  #followShared(digests: CompileResult["digests"] = {}): void {
    if (this.isWatched) this.#shared.follow(Object.keys(digests).filter(isAbsolute))
  }

  #endAbsence(): void {
    this.#absence?.close()
    this.#absence = undefined
  }

  #tellAgents(path: string, before: string, after: string, source: EditSource, by?: OutsideWriter): void {
    if (before === after || !USER_EDIT_FILE.test(path)) return
    this.userEdits.record({ file: relative(this.dir, path), before, after, source, ...(by && { by }) })
  }

  async #bundle(): Promise<ProjectBundle> {
    await this.#whole
    await requireFolder(this.record, "there is nothing to show")
    return bundleProject(this.dir, { workspace: this.#workspace })
  }

  async #build(ahead = this.#bundle()): Promise<CompileResult> {
    const result = await compileProject(this.dir, {
      ahead,
      onWrite: (path, text, before) => {
        this.noteOutside(path, before)
        this.noteContent(path, text)
        this.history.fold(path, before, text)
        this.#latest.fold(path, before, text)
      },
    })
    this.#followShared(result.digests)
    if (!result.ok) log("error", `[compile] ${this.dir}: ${result.error}`)
    await Promise.all(
      result.files.map(async (file) => {
        const path = join(this.dir, file)
        const digest = result.digests[file]
        if (digest && this.files.textOf(path) === undefined) {
          const text = await readText(path).catch(ifUnreadable(undefined))
          if (text !== undefined) this.files.learn(path, { digest, text })
        }
      }),
    )
    return result
  }

  /** Looks at the disk itself: a folder that is not watched tells nothing, and events can be missed. */
  async #catchUp(latest: CompileResult): Promise<boolean> {
    const changed = await changedInThread({ folder: this.dir, digests: latest.digests })
    if (changed.length === 0) {
      // What the failed build could not find may be there by now, and packages come without a word.
      if (latest.lacksFile || (!latest.ok && !this.isWatched)) this.builds.markStale()
      return false
    }
    for (const file of changed) await this.onFileChange(join(this.dir, file))
    if (!this.isWatched || performance.now() - this.#toldAt > EVENT_MS) {
      const event = this.isWatched ? "event" : "event (the folder was not watched)"
      const missed = `${changed.join(", ")} changed on disk with no file ${event}`
      log("warn", `[watch] ${this.dir}: ${missed}; building it now`)
    }
    return true
  }
}

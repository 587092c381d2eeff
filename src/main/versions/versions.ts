import { EventEmitter } from "node:events"
import { Failure, invalidInput } from "../../shared/failure"
import { reasonOf } from "../../shared/text/plain-words"
import { ifUnreadable } from "../files/if-missing"
import { requireFolder } from "../files/project/missing-folder"
import { serial } from "../files/serial"
import { ingest } from "../library/footage-store/ingest"
import { relinkTurn, repairLinks, type TurnRelinked } from "../library/footage-store/relink"
import { storeSize } from "../library/footage-store/store"
import { readLibrary } from "../library/manifest/read-library"
import { log } from "../log/log"
import type { Projects } from "../projects/projects"
import { readTracked } from "../projects/source/tracked-files"
import { branchNamed, branchNameError, refName } from "./history/branch-name"
import type { Texts } from "./history/objects"
import type { Repo } from "./history/repo"
import type { SaveOptions, Version } from "./history/version"
import { bringDueFootage, type VersionWritten, writeVersion } from "./write-version"

const SHOWN_MAX = 200

/** So many things that a version lacks are named. */
const NAMED_MAX = 5

export interface SaveRequest extends SaveOptions {
  /** Whoever wrote new files has finished: footage that is seconds old is kept at once. */
  settled?: boolean
  /** The app is quitting: the text is saved as it is, and new footage waits for the next version. */
  quick?: boolean
}

interface VersionSaved extends Version {
  /** What it had to leave out, in a sentence for whoever named it. */
  note?: string
}

export interface VersionsView {
  branch: string
  branches: string[]
  /** Those of the current branch, newest first. */
  versions: Version[]
  /** The current version's id. */
  head: string | null
  /** The size of the footage store. */
  storeBytes: number
}

interface Restored extends VersionWritten {
  /** The version that this made. */
  version: Version
  /** The version gone back to. */
  restored: Version
}

interface Recorded {
  made: string | null
  note?: string
}

/** Who asks; an agent in one of the app's chats may go back while its own turn runs. */
interface Asker {
  author?: string
  chat?: string
}

/**
 * The versions of every project: when one is made, and how a project goes back to one. All that it knows is on disk.
 * A project's operations take turns; edits go on meanwhile.
 */
export class Versions extends EventEmitter<{ changed: [project: string] }> {
  constructor(
    readonly projects: Projects,
    /** Whether an agent's turn runs on a project, in another chat than this one. */
    readonly busy: (project: string, chat?: string) => boolean = () => false,
  ) {
    super()
  }

  /** Starts the history of a project that has none. */
  async ensure(project: string): Promise<void> {
    try {
      await this.#turn(project, async () => {})
    } catch (error) {
      log("warn", `[versions] start: ${(error as Error).message}`)
    }
  }

  /** Makes a version; null when nothing changed, unless somebody named it. */
  async save(project: string, request: SaveRequest): Promise<VersionSaved | null> {
    const { id } = this.projects.get(project)
    const version = await this.#turn(
      id,
      async (repo) => {
        const { made, note } = await this.#record(repo, id, { allowEmpty: request.kind === "save", ...request })
        return made === null ? null : { ...(await repo.version(made)), ...(note && { note }) }
      },
      request,
    )
    if (version) this.emit("changed", id)
    return version
  }

  /** The id of a version that holds the project as it was with other texts in these files. */
  keep(project: string, texts: ReadonlyMap<string, string>, options: SaveOptions): Promise<string> {
    return this.#turn(project, async (repo, id) => {
      const { files, partial } = await serial(repo.dir, () => readTracked(repo.dir))
      const saved = await repo.save({ files: new Map([...files, ...texts]), partial }, options)
      if (saved) this.emit("changed", id)
      return saved?.id ?? (await repo.head())!
    })
  }

  /** The id of the version that holds the project as it is now, which is made if need be. */
  checkpoint(project: string, request: SaveRequest): Promise<string> {
    return this.#turn(
      project,
      async (repo, id) => {
        const { made } = await this.#record(repo, id, request)
        if (made) this.emit("changed", id)
        return made ?? (await repo.head())!
      },
      request,
    )
  }

  view(project: string, limit = SHOWN_MAX): Promise<VersionsView> {
    return this.#turn(project, async (repo) => {
      const [branch, branches, versions, storeBytes] = await Promise.all([
        repo.branch(),
        repo.branches(),
        repo.log({ limit }),
        storeSize(repo.dir),
      ])
      return { branch, branches, versions, head: await repo.head(), storeBytes }
    })
  }

  /** Whether the project's texts have changed since its current version. */
  isEdited(project: string): Promise<boolean> {
    return this.#turn(project, async (repo) => repo.isEdited(await serial(repo.dir, () => readTracked(repo.dir))))
  }

  /** The files that a version changed. */
  changes(project: string, version: string): Promise<string[]> {
    return this.#turn(project, async (repo) => {
      const { id, parent } = await find(repo, version)
      return repo.changed(parent ?? null, id)
    })
  }

  /** The project's texts in a version, by their paths. */
  textsOf(project: string, version: string): Promise<Texts> {
    return this.#turn(project, async (repo) => repo.filesOf((await find(repo, version)).id))
  }

  /** Goes back to a version. What came after it stays below the new one. */
  async restore(project: string, version: string, { author, chat }: Asker = {}): Promise<Restored> {
    const { id } = this.projects.get(project)
    this.#refuseWhileBusy(id, chat, "going back to a version")
    const result = await this.#turn(id, async (repo) => {
      const restored = await find(repo, version)
      await this.#record(repo, id, { title: "Before going back to an earlier version", kind: "auto", author })
      const written = await writeVersion(this.projects, id, repo, restored.id)
      const title = `Back to "${restored.title}"`
      const { made } = await this.#record(repo, id, { title, kind: "restore", author, allowEmpty: true })
      return { version: await repo.version(made!), restored, ...written }
    })
    this.emit("changed", id)
    return result
  }

  /** Starts a branch at the project as it is now, and goes on there. */
  async branch(project: string, name: string, { author }: Asker = {}): Promise<{ branch: string }> {
    const refusal = branchNameError(name)
    if (refusal) throw invalidInput(refusal)
    const branch = refName(name)
    const { id } = this.projects.get(project)
    await this.#turn(id, async (repo) => {
      const taken = branchNamed(branch, await repo.branches())
      if (taken) {
        throw invalidInput(`There is a branch named ${taken} already. Switch to it, or pick another name.`)
      }
      await this.#record(repo, id, { title: `Before starting branch ${branch}`, kind: "auto", author })
      await repo.createBranch(branch, (await repo.head())!)
      await repo.setBranch(branch)
    })
    this.emit("changed", id)
    return { branch }
  }

  async switch(
    project: string,
    name: string,
    { author, chat }: Asker = {},
  ): Promise<VersionWritten & { branch: string }> {
    const { id } = this.projects.get(project)
    this.#refuseWhileBusy(id, chat, "switching branches")
    const branch = refName(name)
    const written = await this.#turn(id, async (repo) => {
      if (branch === (await repo.branch())) return { written: [], relinked: [], missing: [] }
      const branches = await repo.branches()
      if (!branches.includes(branch)) {
        throw new Failure("not-found", `No branch named ${branch}. Pass one of: ${branches.join(", ")}.`)
      }
      await this.#record(repo, id, { title: `Before switching to ${branch}`, kind: "auto", author })
      const [newest] = await repo.log({ limit: 1, ref: `refs/heads/${branch}` })
      const written = await writeVersion(this.projects, id, repo, newest!.id)
      await repo.setBranch(branch)
      return written
    })
    this.emit("changed", id)
    return { branch, ...written }
  }

  /** For a chat that undoes or redoes a turn: it writes the texts itself, and this brings the turn's footage along. */
  relinkTurn(project: string, from: string, to: string): Promise<TurnRelinked> {
    return this.#turn(project, async (repo, id) => {
      const manifest = async (version: string) => repo.textOf((await find(repo, version)).id, "assets.yml")
      const result = await relinkTurn(repo.dir, await manifest(from), await manifest(to))
      if (result.relinked.length > 0 || result.unlinked.length > 0) await this.#libraryChanged(repo, id)
      return result
    })
  }

  #refuseWhileBusy(id: string, chat: string | undefined, what: string): void {
    if (!this.busy(id, chat)) return
    throw new Failure("busy", `An agent is working on this project. Wait for it to finish, or stop it, before ${what}.`)
  }

  /** Runs one operation when those before it are done, on a history that has its first version. */
  async #turn<T>(
    project: string,
    work: (repo: Repo, id: string) => Promise<T>,
    { quick }: { quick?: boolean } = {},
  ): Promise<T> {
    const { id, dir } = this.projects.get(project)
    return serial(`${dir}#versions`, async () => {
      // Its folder was renamed while this waited.
      if (this.projects.get(id).dir !== dir) return this.#turn(id, work, { quick })
      await requireFolder(this.projects.get(id), "its versions can't be reached")
      // By then the texts that the last run was writing are whole, and their footage can come.
      await this.projects.state(id).sourceTurn(async () => {})
      const { Repo } = await import("./history/repo")
      const repo = new Repo(dir)
      const aside = await repo.ensure()
      if (aside) {
        log(
          "warn",
          `[versions] ${dir}: the version history could not be read; it was moved to ${aside} and started again`,
        )
      }
      if (await bringDueFootage(repo)) await this.#libraryChanged(repo, id)
      if (!(await repo.head())) await this.#record(repo, id, { title: "Version history started", kind: "start", quick })
      return work(repo, id)
    })
  }

  /** Gives the new version's id, null when nothing changed, and what no version can hold now. */
  async #record(repo: Repo, id: string, { settled, quick, ...options }: SaveRequest): Promise<Recorded> {
    const lacks: string[] = []
    if (!quick) {
      // The build that follows a write puts ids into the source. A version without them would read as changed as soon
      // as the project went back to it.
      await this.projects.settle(id).catch(() => {})
      lacks.push(...(await this.#keepFootage(repo, id, settled)))
    }
    // Never between the files of one edit.
    const tracked = await serial(repo.dir, () => readTracked(repo.dir))
    if (tracked.partial) {
      lacks.push("some texts (they are too big or too many)")
      log("info", `[versions] ${repo.dir}: some files are too big or too many to keep in a version`)
    }
    const saved = await repo.save(tracked, options)
    this.projects.markVersioned(id)
    return { made: saved?.id ?? null, ...(lacks.length > 0 && { note: lackingNote(lacks) }) }
  }

  /** A version is made even when its footage cannot be kept: this tells which. */
  async #keepFootage(repo: Repo, id: string, settled = false): Promise<string[]> {
    const { dir } = repo
    try {
      const { moved, copied, restored, skipped } = await ingest(dir, settled ? { quietMs: 0 } : {})
      for (const { path, why } of skipped) log("info", `[versions] ${dir}: left assets/${path} where it is: ${why}`)
      const repaired = await repairLinks(dir)
      if (restored.length > 0) {
        log("info", `[versions] ${dir}: text file(s) made ordinary files again: ${restored.join(", ")}`)
      }
      const kept = moved.length + copied.length
      if (kept > 0) log("info", `[versions] ${dir}: kept ${kept} file(s) in the footage store`)
      if (moved.length + repaired.length + restored.length > 0) await this.#libraryChanged(repo, id)
      else await readLibrary(dir)
      return skipped.map(({ path, why }) => `assets/${path} (${why})`)
    } catch (error) {
      log("warn", `[versions] ${dir}: storing footage failed: ${(error as Error).message}`)
      return [`new footage (${reasonOf(error)})`]
    }
  }

  async #libraryChanged(repo: Repo, id: string): Promise<void> {
    await readLibrary(repo.dir).catch(ifUnreadable(undefined))
    this.projects.emit("assets", id)
  }
}

function lackingNote(lacks: readonly string[]): string {
  const more = lacks.length - NAMED_MAX
  const named = lacks.slice(0, NAMED_MAX).join(", ")
  return `This version doesn't hold ${named}${more > 0 ? ` and ${more} more` : ""}.`
}

async function find(repo: Repo, version: string): Promise<Version> {
  const id = await repo.resolve(version.trim())
  if (!id)
    throw new Failure("not-found", "This version is not there any more.", {
      forAgents: `"${version}" is no version of this project. List the versions and pass one of their ids.`,
    })
  return repo.version(id)
}

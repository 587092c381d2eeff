import { rename } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { type Asset, inUseSentence, replaced } from "../../../shared/media/library"
import { type LibraryAddress, type LibraryScope, parseAddress } from "../../../shared/media/src-name"
import { standingAt, stillStands } from "../../files/content/file-version"
import { ifUnreadable } from "../../files/if-missing"
import { exists, isTaken, makeFolder, sameFile } from "../../files/paths"
import type { Projects } from "../../projects/projects"
import type { ProjectRecord, WorkspaceRecord } from "../../registry/registry"
import type { Workspaces } from "../../workspaces/workspaces"
import { libraryFile, libraryPath } from "../library-file"
import { entryTurn, withExtension } from "../move-asset"
import type { Sources } from "../sources"
import { addressOf, addressUses, namesSources, projectsUsing, replaceAddress } from "./address-uses"
import { importFiles, libraryTurn } from "./import-files"
import { type LibraryRoot, libraryRoot } from "./library-root"
import { listLibrary, probeListed } from "./list-library"
import { LibrariesWatch } from "./watch-libraries"

interface LibraryListing extends LibraryRoot<WorkspaceRecord> {
  assets: Asset[]
  /** Whether what the files are was read of all of them. */
  isAll: boolean
}

/** A project, whose workspace is meant, or a workspace, which may have none yet. */
type Asker = string | WorkspaceRecord

/**
 * The libraries that several projects draw on: one for each workspace, and one for all. Each operation is asked for by a
 * project, whose workspace is meant.
 */
export class SharedLibraries {
  #watch: LibrariesWatch | undefined

  constructor(
    readonly projects: Projects,
    readonly workspaces: Workspaces,
    readonly sources: Sources,
    readonly trash: (path: string) => Promise<void>,
  ) {}

  /** Tells of every change of a library that a project may see; once the projects are loaded. */
  watch(changed: () => void): void {
    this.#watch = new LibrariesWatch(this.projects, this.workspaces, changed)
  }

  close(): void {
    this.#watch?.close()
  }

  async library(asker: Asker, scope: LibraryScope, probeWithinMs: number): Promise<LibraryListing> {
    const place = libraryRoot(this.projects, scope, asker)
    return { ...place, ...(await probeListed(await listLibrary(place.root, scope), probeWithinMs)) }
  }

  /** Copies files in; gives their addresses in the same order. */
  async importToLibrary(asker: Asker, scope: LibraryScope, files: readonly string[]): Promise<string[]> {
    const { root, workspace } = libraryRoot(this.projects, scope, asker)
    for (const file of files) libraryPath(scope, basename(file))
    try {
      const names = await libraryTurn(root, () => importFiles(root, files))
      return names.map((path) => addressOf({ scope, path }))
    } finally {
      // Where one can't be copied, those before it are there.
      this.projects.emit("library", scope, workspace?.id)
    }
  }

  /**
   * The names of the projects that use a file: of those that read this library, in the order of the registry. Fails where
   * none is known to, and one is away.
   */
  async libraryUsers(project: string, { scope, path }: LibraryAddress): Promise<string[]> {
    const readers = this.#readers(project, scope)
    const address = addressOf({ scope, path: libraryPath(scope, path) })
    const users = await projectsUsing(address, readers)
    if (users.length > 0) return users
    for (const { name, dir } of readers) {
      if (await exists(dir).catch(ifUnreadable(false))) continue
      const why = `The folder of ${name} is away (${dir}), and that project may use ${address}`
      throw new Failure("in-use", `${why}. Connect its drive, or remove the project from the list, and try again.`)
    }
    return []
  }

  /** Gives the new address. A file that a project uses keeps its name. */
  async renameLibraryAsset(project: string, { scope, path: from }: LibraryAddress, wanted: string): Promise<string> {
    const { root, workspace } = libraryRoot(this.projects, scope, project)
    const to = withExtension(wanted.replace(/^\/+|\/+$/g, ""), from)
    const [old, next] = [await libraryFile(root, scope, from), await libraryFile(root, scope, to)]
    await this.#inTurn(project, scope, root, async () => {
      await requireListed(old, { scope, path: from })
      if (from === to) return
      if ((await isTaken(next)) && !(await sameFile(old, next))) {
        throw invalidInput(`${addressOf({ scope, path: to })} is already in the library. Pick another name.`)
      }
      requireUnused({ scope, path: from }, await this.libraryUsers(project, { scope, path: from }), "renamed")
      await makeFolder(dirname(next))
      await rename(old, next)
    })
    this.projects.emit("library", scope, workspace?.id)
    return addressOf({ scope, path: to })
  }

  /** Moves a file that no project uses to the trash. */
  async removeLibraryAsset(project: string, address: LibraryAddress): Promise<void> {
    const { root, workspace } = libraryRoot(this.projects, address.scope, project)
    const file = await libraryFile(root, address.scope, address.path)
    const seen = await standingAt(file)
    await this.#inTurn(project, address.scope, root, async () => {
      await requireListed(file, address)
      requireUnused(address, await this.libraryUsers(project, address), "deleted")
      if (!(await stillStands(file, seen))) throw replaced(addressOf(address))
      await this.trash(file)
    })
    this.projects.emit("library", address.scope, workspace?.id)
  }

  /**
   * Copies a library's file into the project and has the project's sources name the copy, as one undo step. Gives the
   * copy's path, and how many places named the file.
   */
  async copyIntoProject(project: string, src: string): Promise<{ path: string; uses: number }> {
    const address = parseAddress(src)
    if (!address) throw invalidInput(`${src} is not a library address. Pass workspace:<path> or shared:<path>.`)
    const { id, dir } = this.projects.get(project)
    const file = await this.sources.resolveSrc(id, src)
    const [path] = await entryTurn(dir, () => importFiles(join(dir, "assets"), [file]))
    this.projects.emit("assets", id)

    const from = addressOf({ ...address, path: libraryPath(address.scope, address.path) })
    let uses = 0
    await this.projects.changeTexts(id, "Copy into project", (place, text) => {
      if (!namesSources(place)) return text
      uses += addressUses(text, from)
      return replaceAddress(text, from, path!)
    })
    return { path: path!, uses }
  }

  /** The projects that may name the library's files. */
  #readers(project: string, scope: LibraryScope): ProjectRecord[] {
    const { workspace } = libraryRoot(this.projects, scope, project)
    return this.projects.records.filter(
      ({ id }) => scope === "shared" || this.projects.workspaceOf(id)?.id === workspace?.id,
    )
  }

  /** Changes what a library has while no film in the app begins to use it. */
  #inTurn(project: string, scope: LibraryScope, root: string, work: () => Promise<void>): Promise<void> {
    const readers = this.#readers(project, scope).map(({ id }) => id)
    return this.projects.whileStill(readers, () => libraryTurn(root, work))
  }
}

async function requireListed(file: string, address: LibraryAddress): Promise<void> {
  if (await isTaken(file)) return
  throw new Failure("not-found", `${addressOf(address)} is not in the library. List the library to see its files.`)
}

function requireUnused(address: LibraryAddress, users: readonly string[], change: "renamed" | "deleted"): void {
  if (users.length > 0) throw new Failure("in-use", inUseSentence(addressOf(address), users, change))
}

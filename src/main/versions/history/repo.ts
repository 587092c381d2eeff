import { mkdir, readFile, rename } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import git from "isomorphic-git"
import { Failure } from "../../../shared/failure"
import { readForWriting } from "../../files/content/read-saved"
import { ifMissing } from "../../files/if-missing"
import { exists, makeFolder } from "../../files/paths"
import { ownTree } from "../../files/project/own-files"
import { replaceFile } from "../../files/writing/replace-file"
import { TEMP_PREFIX } from "../../files/writing/write-file"
import { log } from "../../log/log"
import { TEXT_EXTENSIONS, type Tracked } from "../../projects/source/tracked-files"
import { gitFiles } from "./git-files"
import { GitObjects, idOf, type Texts, type Tree } from "./objects"
import { objectIds, versionBefore } from "./past-damage"
import { indexBytes } from "./tree-format"
import { message, type SaveOptions, signature, type Version, versionOf } from "./version"

const FIRST_BRANCH = "main"

const EXCLUDE = [
  "# Pelmor decides what a version holds: the project's text files, never footage, renders, caches or tool state.",
  "# These lines keep a real git in step with it.",
  "# Of assets/ only the text files are held.",
  "/assets/**",
  "!/assets/**/",
  ...TEXT_EXTENSIONS.map((extension) => `!/assets/**/*.${extension}`),
  "/exports/",
  "node_modules/",
  "cache/",
  "dist/",
  ".*/",
  ".*",
]

// No mode: a version knows only one.
const CONFIG = `[core]
\trepositoryformatversion = 0
\tfilemode = false
\tbare = false
\tworktree = ../..
`

/** Whatever the project's own attributes or the person's settings say, a real git compares the files as they are. */
const ATTRIBUTES = "* -text -filter -ident !working-tree-encoding\n"

/** The histories that new versions of this run can build upon. */
const checked = new Set<string>()

/** The versions before damaged ones, each of which costs a look at everything in its history. */
const wayPast = new Map<string, Version>()

/** The histories in which nothing leads out of their projects. */
const ordinary = new Set<string>()

const MOST_TRIES = 20

/** The newest version of a branch. */
interface Newest {
  /** The file that names it, and its text; a real git may have packed that away. */
  ref: string
  text: string | null
  id: string | null
}

/** Where a project's history is. */
const HISTORY = join(".pelmor", "versions")

/**
 * The history of one project: a git repository whose work tree is the project's folder. What goes into a version is
 * made in memory, and the folder itself is never touched. It takes no turns; whoever writes through it does.
 */
export class Repo {
  readonly gitdir: string
  readonly #at
  readonly #objects

  constructor(readonly dir: string) {
    this.gitdir = join(dir, HISTORY)
    this.#objects = new GitObjects(this.gitdir)
    this.#at = { fs: gitFiles, gitdir: this.gitdir, cache: {} }
  }

  /** Makes sure that there is a history to write to. Gives the path to which an unreadable one was moved. */
  async ensure(): Promise<string | null> {
    if (!ordinary.has(this.gitdir)) await ownTree(this.dir, HISTORY)
    ordinary.add(this.gitdir)
    if (!(await exists(join(this.gitdir, "HEAD")))) {
      await this.#create()
      return null
    }
    if ((await this.#isWhole()) || (await this.#mend())) return null
    const aside = `${this.gitdir}-broken-${new Date().toISOString().replace(/[:.]/g, "-")}`
    await rename(this.gitdir, aside)
    await this.#create()
    return aside
  }

  /** The current version's id; null before the first one. */
  async head(): Promise<string | null> {
    try {
      return await git.resolveRef({ ...this.#at, ref: "HEAD" })
    } catch (error) {
      const hasRef = await exists(join(this.gitdir, "refs", "heads", await this.branch()))
      if (error instanceof git.Errors.NotFoundError && !hasRef) return null
      throw error
    }
  }

  async branch(): Promise<string> {
    const branch = await git.currentBranch(this.#at)
    if (!branch) throw new Failure("failed", "The version history is not on a branch.")
    return branch
  }

  async branches(): Promise<string[]> {
    return (await git.listBranches(this.#at)).filter((name) => !basename(name).startsWith(TEMP_PREFIX)).sort()
  }

  /** The id of each text of a version; none before the first one. */
  async treeOf(id: string | null): Promise<Tree> {
    return id ? this.#objects.readTree((await git.readCommit({ ...this.#at, oid: id })).commit.tree) : new Map()
  }

  /** The texts of a version; those that are at hand are not read again. */
  async filesOf(id: string, atHand?: Texts): Promise<Texts> {
    return this.#objects.readTexts(await this.treeOf(id), atHand)
  }

  async textOf(id: string, path: string): Promise<string | undefined> {
    const text = [...(await this.treeOf(id))].filter(([held]) => held === path)
    return (await this.#objects.readTexts(new Map(text))).get(path)
  }

  /** The paths that differ between two versions. */
  async changed(from: string | null, to: string | null): Promise<string[]> {
    return differing(await this.treeOf(from), await this.treeOf(to))
  }

  /** Whether texts differ from those of the current version. */
  async isEdited({ files }: Tracked): Promise<boolean> {
    const now = new Map(Array.from(files, ([path, text]) => [path, idOf("blob", Buffer.from(text))]))
    return differing(await this.treeOf(await this.head()), now).length > 0
  }

  /** Records texts as a new version on the current branch; null when nothing changed. */
  async save({ files }: Tracked, options: SaveOptions): Promise<{ id: string; changed: string[] } | null> {
    for (let tries = 1; tries <= MOST_TRIES; tries++) {
      const saved = await this.#saveUpon(await this.#newest(), files, options)
      if (saved !== "outrun") return saved
    }
    throw new Failure("busy", "Another copy of Pelmor keeps saving versions of this project. Try again.")
  }

  /** Another copy of the app, perhaps on another computer, may have made a version since: then that one stays below. */
  async #saveUpon({ ref, text, id: parent }: Newest, files: Texts, options: SaveOptions) {
    const before = await this.treeOf(parent).catch((): Tree => new Map())
    // Once in a run every text is looked at, and written again where it is damaged.
    const now = await this.#objects.writeTexts(files, checked.has(this.gitdir) ? before : new Map())
    checked.add(this.gitdir)
    const changed = differing(before, now)
    if (changed.length === 0 && parent && !options.allowEmpty) return null

    const author = signature(options.author)
    const id = await git.writeCommit({
      ...this.#at,
      commit: {
        tree: await this.#objects.writeTree(now),
        parent: parent ? [parent] : [],
        author,
        committer: author,
        message: message(options),
      },
    })
    await makeFolder(dirname(ref))
    if (!(await replaceFile(ref, `${id}\n`, text))) return "outrun"
    await this.syncIndex(now)
    return { id, changed }
  }

  async #newest(): Promise<Newest> {
    const ref = join(this.gitdir, "refs", "heads", await this.branch())
    // Read first: what comes after it is noticed.
    const text = await readForWriting(ref)
    return { ref, text, id: await this.head() }
  }

  /** Brings the index in step with the current version, so that a real git finds nothing staged. */
  async syncIndex(tree: Tree): Promise<void> {
    await gitFiles.promises.writeFile(join(this.gitdir, "index"), indexBytes(tree)).catch(() => {})
  }

  /** Newest first, from a ref or from the current version. Damaged versions are left out. */
  async log({ limit = 100, ref = "HEAD" }: { limit?: number; ref?: string } = {}): Promise<Version[]> {
    const newest =
      ref === "HEAD" ? await this.head() : await git.resolveRef({ ...this.#at, ref }).catch(() => undefined)
    const versions: Version[] = []
    for (let id = newest; id && versions.length < limit; ) {
      const version: Version | undefined = (await this.#versionIn(id)) ?? (await this.#before(id))
      if (!version) break
      versions.push(version)
      id = version.parent
    }
    return versions
  }

  async version(id: string): Promise<Version> {
    return versionOf(await git.readCommit({ ...this.#at, oid: id }))
  }

  /** The version that an id names, which may be given short; null when it names none or several. */
  async resolve(ref: string): Promise<string | null> {
    const id = ref.toLowerCase()
    if (!/^[0-9a-f]{4,40}$/.test(id)) return null
    const objects = id.length === 40 ? [id] : await this.#startingWith(id)
    const versions = await Promise.all(objects.map((object) => this.#versionIn(object)))
    const [found, another] = versions.filter((version) => version !== undefined)
    return found && !another ? found.id : null
  }

  async createBranch(name: string, at: string): Promise<void> {
    await git.writeRef({ ...this.#at, ref: `refs/heads/${name}`, value: at })
  }

  /** Goes to another branch. Its files are for the caller to write. */
  async setBranch(name: string): Promise<void> {
    await git.writeRef({ ...this.#at, ref: "HEAD", value: `refs/heads/${name}`, symbolic: true, force: true })
    await this.syncIndex(await this.treeOf(await this.head()))
  }

  /** HEAD comes last: with it, the repository counts as there. */
  async #create(): Promise<void> {
    // Not with its parents: the disk of a project may be away.
    await mkdir(join(this.dir, ".pelmor")).catch((error) => {
      if (error.code !== "EEXIST") throw error
    })
    for (const folder of ["objects", "refs/heads"]) await makeFolder(join(this.gitdir, folder))
    const files = {
      config: CONFIG,
      "info/exclude": `${EXCLUDE.join("\n")}\n`,
      "info/attributes": ATTRIBUTES,
      HEAD: `ref: refs/heads/${FIRST_BRANCH}\n`,
    }
    for (const [name, text] of Object.entries(files)) await gitFiles.promises.writeFile(join(this.gitdir, name), text)
  }

  /** Whether its newest version can be read, or there is none yet. */
  async #isWhole(): Promise<boolean> {
    try {
      const head = await this.head()
      return !head || (await this.#isReadable(head))
    } catch (error) {
      // A disk that refuses to be read says nothing of the history.
      if ((error as NodeJS.ErrnoException).syscall) throw error
      return false
    }
  }

  /** Goes on from the newest version that can be read: a few damaged bytes hide none of the others. */
  async #mend(): Promise<boolean> {
    let branch = await this.branch().catch(() => undefined)
    if (!branch) {
      branch = FIRST_BRANCH
      await git.writeRef({ ...this.#at, ref: "HEAD", value: `refs/heads/${branch}`, symbolic: true, force: true })
      if (await this.#isWhole()) return (await this.head()) !== null
    }
    const newest = await this.#before((await this.head().catch(() => null)) ?? "").catch(() => undefined)
    if (!newest) return false
    log("warn", `[versions] ${this.dir}: its newest version can't be read; going on from "${newest.title}"`)
    await git.writeRef({ ...this.#at, ref: `refs/heads/${branch}`, value: newest.id, force: true })
    return true
  }

  /** The newest version that can be read before a damaged one, or of all where nothing names one. */
  async #before(damaged: string): Promise<Version | undefined> {
    const known = wayPast.get(damaged)
    if (known) return known
    const readable: Version[] = []
    for (const id of await objectIds(this.gitdir)) {
      const version = await this.#versionIn(id)
      if (version) readable.push(version)
    }
    const heads = (await this.branches()).map((branch) =>
      git.resolveRef({ ...this.#at, ref: `refs/heads/${branch}` }).catch(() => ""),
    )
    const before = versionBefore(damaged, readable, await Promise.all(heads))
    if (before && damaged) wayPast.set(damaged, before)
    return before
  }

  /** Nothing for an object that is something else, or damaged. Fails where the disk refuses to be read. */
  #versionIn(object: string): Promise<Version | undefined> {
    return this.version(object).catch(async () => ((await this.#isReadable(object)) ? this.version(object) : undefined))
  }

  async #isReadable(version: string): Promise<boolean> {
    try {
      await this.version(version)
      return true
    } catch {
      // A disk that refuses to be read says nothing of the history.
      await readFile(join(this.gitdir, "objects", version.slice(0, 2), version.slice(2))).catch(ifMissing(undefined))
      return false
    }
  }

  async #startingWith(short: string): Promise<string[]> {
    try {
      return [await git.expandOid({ ...this.#at, oid: short })]
    } catch (error) {
      return error instanceof git.Errors.AmbiguousError ? error.data.matches : []
    }
  }
}

function differing(a: Tree, b: Tree): string[] {
  return [...new Set([...a.keys(), ...b.keys()])].filter((path) => a.get(path) !== b.get(path)).sort()
}

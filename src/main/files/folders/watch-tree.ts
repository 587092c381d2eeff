import { type Dirent, type FSWatcher, watch } from "node:fs"
import { lstat, readdir } from "node:fs/promises"
import { basename, dirname, join, sep } from "node:path"
import pLimit from "p-limit"
import { log } from "../../log/log"
import { ifUnreadable } from "../if-missing"
import { TEMP_PREFIX } from "../writing/write-file"

// Reports what changes below a folder. macOS and Windows watch a whole tree at no cost. On Linux every folder takes a
// watch of its own, so folders of packages, builds and app data are never entered.

const SKIPPED = new Set(["node_modules", ".git", ".pelmor", ".opencode", "cache", "exports", "dist"])

/** Programs write through the links that stand in a project's library. */
const KEPT_MEDIA = join(".pelmor", "media")

/** All programs of a person share their system's watches. */
const WATCHED_MAX = 10_000

const READ_AT_ONCE = 32

export interface TreeWatch {
  close(): void
}

/** `onChange` hears paths relative to the root. After `onError`, which never comes at once, nothing is reported. */
export function watchTree(root: string, onChange: (path: string) => void, onError: (error: Error) => void): TreeWatch {
  const fail = (error: unknown) => queueMicrotask(() => onError(error as Error))
  if (process.platform === "linux") return new FolderWatches(root, onChange, fail)
  try {
    return watch(root, { recursive: true }, (_event, path) => path && onChange(path)).on("error", fail)
  } catch (error) {
    fail(error)
    return { close() {} }
  }
}

class FolderWatches implements TreeWatch {
  /** By path relative to the root, which itself is "". */
  readonly #watchers = new Map<string, FSWatcher>()
  readonly #turn = pLimit(READ_AT_ONCE)
  /** What is being looked at, and whether it has changed since: a program may write faster than anyone looks. */
  readonly #looks = new Map<string, boolean>()
  #isClosed = false
  #isCut = false

  constructor(
    readonly root: string,
    readonly onChange: (path: string) => void,
    readonly onError: (error: unknown) => void,
  ) {
    void this.#enter("", () => {})
  }

  close(): void {
    this.#isClosed = true
    this.#leave("")
  }

  /** Watches a folder and those below it, and tells of every file that is there already. */
  async #enter(folder: string, tell: (path: string) => void): Promise<void> {
    if (this.#isClosed || this.#watchers.has(folder) || !this.#watch(folder)) return
    const entries = await this.#turn(() =>
      readdir(join(this.root, folder), { withFileTypes: true }).catch(ifUnreadable<Dirent[]>([])),
    )
    await Promise.all(
      entries.map(async (entry) => {
        const path = join(folder, entry.name)
        if (!entry.isDirectory()) tell(path)
        else if (!this.#isSkipped(path)) await this.#enter(path, tell)
      }),
    )
  }

  #watch(folder: string): boolean {
    if (this.#watchers.size === WATCHED_MAX) {
      if (!this.#isCut)
        log("warn", `[watch] ${this.root} has more than ${WATCHED_MAX} folders; the others are not watched`)
      this.#isCut = true
      return false
    }
    const path = join(this.root, folder)
    const fail = (error: unknown) => {
      this.#leave(folder)
      if (folder === "" && !this.#isClosed) this.onError(error)
    }
    try {
      const watcher = watch(path, (event, name) => {
        if (name) void this.#notice(join(folder, name))
        // A folder tells of its own end under its own name, and another one may already stand in its place.
        if (event === "rename" && name === basename(path)) void this.#enterAgain(folder)
      })
      this.#watchers.set(folder, watcher.on("error", fail))
      return true
    } catch (error) {
      fail(error)
      return false
    }
  }

  async #notice(path: string): Promise<void> {
    const isLookedAt = this.#looks.has(path)
    this.#looks.set(path, isLookedAt)
    if (isLookedAt) return
    await this.#look(path)
    const isChanged = this.#looks.get(path)
    this.#looks.delete(path)
    if (isChanged) await this.#notice(path)
  }

  async #look(path: string): Promise<void> {
    const entry = await lstat(join(this.root, path)).catch(ifUnreadable(undefined))
    if (this.#isClosed) return
    if (entry?.isDirectory()) {
      if (!this.#isSkipped(path)) await this.#enter(path, this.#tell)
      return
    }
    if (!entry) this.#leave(path)
    this.#tell(path)
  }

  async #enterAgain(folder: string): Promise<void> {
    this.#leave(folder)
    await this.#enter(folder, this.#tell)
  }

  #leave(folder: string): void {
    for (const [path, watcher] of this.#watchers) {
      if (folder !== "" && path !== folder && !path.startsWith(folder + sep)) continue
      watcher.close()
      this.#watchers.delete(path)
    }
  }

  readonly #tell = (path: string) => {
    if (!this.#isClosed) this.onChange(path)
  }

  /** People name folders of media as they like. */
  #isSkipped(path: string): boolean {
    const isMedia = path.startsWith(`assets${sep}`) || this.root.endsWith(join(".pelmor", "assets"))
    const name = basename(path)
    if (path === KEPT_MEDIA || path === dirname(KEPT_MEDIA)) return false
    if (path.startsWith(dirname(KEPT_MEDIA) + sep)) return true
    return name.startsWith(TEMP_PREFIX) || (!isMedia && SKIPPED.has(name))
  }
}

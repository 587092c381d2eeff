import { type FSWatcher, type Stats, watch } from "node:fs"
import { readdir, stat } from "node:fs/promises"
import { dirname, join, relative } from "node:path"
import { fileStamp } from "../../../shared/media/stamp"
import { ifUnreadable } from "../../files/if-missing"
import { isDownload } from "../../projects/source/file-kinds"
import { mediaStamp, stampOfAll } from "../media-stamp"

// Linked media lies outside the project, where its own watch sees nothing: a drive that is plugged in again, a film
// that is rendered anew.

const POLL_MS = 2500
const SETTLE_MS = 250

/** Looking at thousands of files on a slow share takes no more than a hundredth of the time. */
const POLL_SHARE = 100

/** Systems watch so many folders only; beyond that, looking now and then has to do. */
const WATCHED_MAX = 500

interface FolderWatch {
  watcher: FSWatcher
  /** The entries of the folder that matter: all of them if it is linked itself. */
  names: ReadonlySet<string> | "all"
}

/** Tells when something happens to the files and folders that a library links to. */
export class LinkWatch {
  #targets: readonly string[] = []
  /** What each target was when it was last looked at; nothing for one that can't be read. */
  #stamps = new Map<string, string | undefined>()
  readonly #folders = new Map<string, FolderWatch>()
  #poll: NodeJS.Timeout | undefined
  #settle: NodeJS.Timeout | undefined
  #isClosed = false

  constructor(readonly onChange: () => void) {
    this.#pollIn(POLL_MS)
  }

  async set(targets: readonly string[]): Promise<void> {
    const next = [...new Set(targets)].sort()
    if (this.#isClosed) return
    if (next.join("\0") !== this.#targets.join("\0")) {
      this.#targets = next
      const stamps = this.#stamps
      const known = await Promise.all(next.map((target) => (stamps.has(target) ? stamps.get(target) : stampOf(target))))
      // Another list came meanwhile.
      if (this.#targets !== next) return
      this.#stamps = new Map(next.map((target, index) => [target, known[index]]))
    }
    await this.#watchFolders()
  }

  close(): void {
    this.#isClosed = true
    clearTimeout(this.#poll)
    clearTimeout(this.#settle)
    for (const { watcher } of this.#folders.values()) watcher.close()
    this.#folders.clear()
  }

  /** Some drives and shares tell nothing of their changes. */
  #pollIn(ms: number): void {
    this.#poll = setTimeout(async () => {
      const startMs = performance.now()
      await this.#check(false)
      if (!this.#isClosed) this.#pollIn(Math.max(POLL_MS, (performance.now() - startMs) * POLL_SHARE))
    }, ms).unref()
  }

  async #check(isEvent: boolean): Promise<void> {
    const targets = this.#targets
    const now = await Promise.all(targets.map(stampOf))
    if (this.#isClosed || this.#targets !== targets) return
    const isChanged = targets.some((target, index) => this.#stamps.get(target) !== now[index])
    this.#stamps = new Map(targets.map((target, index) => [target, now[index]]))
    if (isChanged || isEvent) await this.#watchFolders()
    if (isChanged && !this.#isClosed) this.onChange()
  }

  /**
   * Watches each target that is a folder, and the folder of each target; while that is away, the nearest one above it that
   * is there.
   */
  async #watchFolders(): Promise<void> {
    const wanted = new Map<string, Set<string> | "all">()
    const folders = new Map<string, Promise<string | undefined>>()
    for (const target of this.#targets) {
      const holder = dirname(target)
      const nearest = folders.get(holder) ?? watchFolderFor(target)
      folders.set(holder, nearest)
      const folder = await nearest
      if (folder === undefined) continue
      const [name = ""] = relative(folder, target).split(/[\\/]/)
      const names = wanted.get(folder)
      wanted.set(folder, names instanceof Set ? names.add(name) : new Set([name]))
    }
    for (const [target, stamp] of this.#stamps) {
      if (stamp?.startsWith(FOLDER) && wanted.size < WATCHED_MAX) wanted.set(target, "all")
    }
    if (this.#isClosed) return
    for (const [folder, { watcher }] of this.#folders) {
      if (wanted.has(folder)) continue
      watcher.close()
      this.#folders.delete(folder)
    }
    for (const [folder, names] of wanted) {
      const watcher = this.#folders.get(folder)?.watcher ?? this.#watch(folder)
      if (watcher) this.#folders.set(folder, { watcher, names })
    }
  }

  #watch(folder: string): FSWatcher | undefined {
    try {
      const watcher = watch(folder, { persistent: false }, (_event, name) => {
        const { names } = this.#folders.get(folder) ?? {}
        if (name === null || names === "all" || names?.has(name)) this.#soon()
      })
      return watcher.on("error", () => {
        watcher.close()
        if (this.#folders.get(folder)?.watcher === watcher) this.#folders.delete(folder)
      })
    } catch {
      return undefined
    }
  }

  #soon(): void {
    if (this.#isClosed) return
    clearTimeout(this.#settle)
    this.#settle = setTimeout(() => this.#check(true), SETTLE_MS).unref()
  }
}

/** The folder that holds a path, or the nearest one above that is there. */
export async function watchFolderFor(target: string): Promise<string | undefined> {
  const folder = dirname(target)
  const found = await stat(folder).catch(ifUnreadable(undefined))
  if (found?.isDirectory()) return folder
  return folder === dirname(folder) ? undefined : watchFolderFor(folder)
}

/** What the stamps of folders begin with. */
const FOLDER = "folder "

/** What was written since is still being written: a recording that grows for hours is no news all the time. */
const WRITING_MS = 2000

/** Of a folder, what lies in it counts as well: programs write the same frames anew. */
async function stampOf(target: string): Promise<string | undefined> {
  const found = await stat(target).catch(ifUnreadable(undefined))
  if (!found?.isDirectory()) return found && mediaStamp(target, found).catch(ifUnreadable(undefined))
  const names = (await readdir(target).catch(ifUnreadable([]))).filter(
    (name) => !name.startsWith(".") && !isDownload(name),
  )
  const stampOfEntry = (entry: Stats) =>
    Math.abs(Date.now() - entry.mtimeMs) < WRITING_MS ? "being written" : fileStamp(entry)
  return (
    FOLDER +
    (await stampOfAll(
      names.map((name) => join(target, name)),
      stampOfEntry,
    ))
  )
}

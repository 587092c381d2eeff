import { type FSWatcher, watch } from "node:fs"
import { dirname, join } from "node:path"

/** Tells of changes to the files outside a project that its build read: the films of a workspace share them. */
export class SharedFiles {
  #paths: ReadonlySet<string> = new Set()
  readonly #watchers = new Map<string, FSWatcher>()

  constructor(readonly onChange: (path: string) => void) {}

  follow(paths: readonly string[]): void {
    this.#paths = new Set(paths)
    const folders = new Set(paths.map((path) => dirname(path)))
    for (const folder of this.#watchers.keys()) if (!folders.has(folder)) this.#leave(folder)
    for (const folder of folders) if (!this.#watchers.has(folder)) this.#watch(folder)
  }

  close(): void {
    this.follow([])
  }

  #watch(folder: string): void {
    try {
      const watcher = watch(folder, (_event, name) => {
        const path = join(folder, name ?? "")
        if (this.#paths.has(path)) this.onChange(path)
      })
      this.#watchers.set(
        folder,
        watcher.on("error", () => this.#leave(folder)),
      )
    } catch {
      // Whoever asks for a build looks at the disk.
    }
  }

  #leave(folder: string): void {
    this.#watchers.get(folder)?.close()
    this.#watchers.delete(folder)
  }
}

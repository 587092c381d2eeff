/*
 * Watches the asset folders of the shared library and of the workspaces, and passes changes on
 * through one callback. File events, workspace changes and library events all go through one
 * timer, so a burst makes one call. The folder watches are matched anew to the folders that exist
 * whenever workspaces or libraries change. A changed project list tells only if some project now
 * belongs to another workspace.
 */
import { existsSync } from "node:fs"
import { type TreeWatch, watchTree } from "../../files/folders/watch-tree"
import { log } from "../../log/log"
import type { Projects } from "../../projects/projects"
import { sharedPaths, workspacePaths } from "../../workspaces/workspace-files"
import type { Workspaces } from "../../workspaces/workspaces"

const BURST_MS = 250

/**
 * Tells when a file of a library that projects share changes, whoever changed it, and when a project reads another
 * library than before.
 */
export class LibrariesWatch {
  readonly #watches = new Map<string, TreeWatch>()
  #placement: string
  #told: NodeJS.Timeout | undefined

  constructor(
    readonly projects: Projects,
    readonly workspaces: Workspaces,
    readonly changed: () => void,
  ) {
    this.#placement = this.#placed()
    this.#arm()
    workspaces.on("changed", () => {
      this.#arm()
      // Kept up to date here too, so that a later list event with the same placement doesn't tell
      // again.
      this.#placement = this.#placed()
      this.#tellSoon()
    })
    projects.on("library", () => {
      this.#arm()
      this.#tellSoon()
    })
    projects.on("list", () => {
      const placement = this.#placed()
      if (placement !== this.#placement) this.#tellSoon()
      this.#placement = placement
    })
  }

  #tellSoon(): void {
    // The first event starts the timer and later ones don't push it back: events at 0, 100 and 240
    // ms give one call at about 250 ms.
    this.#told ??= setTimeout(() => {
      this.#told = undefined
      this.changed()
    }, BURST_MS).unref()
  }

  close(): void {
    clearTimeout(this.#told)
    for (const watch of this.#watches.values()) watch.close()
    this.#watches.clear()
  }

  #arm(): void {
    const workspaces = this.workspaces.dirs().map((dir) => workspacePaths(dir).assets)
    const folders = [sharedPaths(this.projects.rootDir).assets, ...workspaces].filter((folder) => existsSync(folder))
    for (const [folder, watch] of this.#watches) {
      if (folders.includes(folder)) continue
      watch.close()
      this.#watches.delete(folder)
    }
    for (const folder of folders) {
      if (this.#watches.has(folder)) continue
      const watch = watchTree(
        folder,
        () => this.#tellSoon(),
        (error) => {
          log("warn", `[libraries] stopped watching ${folder}: ${error.message}`)
          // The folder may hold a newer watch by now, which must stay; once the entry is gone, the
          // next arming can watch the folder again.
          if (this.#watches.get(folder) === watch) this.#watches.delete(folder)
        },
      )
      this.#watches.set(folder, watch)
    }
  }

  #placed(): string {
    const places = this.projects.records.map(({ id }) => `${id}=${this.projects.workspaceOf(id)?.id}`)
    // Sorted, so that a mere reordering of the projects doesn't count as a change.
    return places.sort().join(",")
  }
}

import { join, resolve } from "node:path"
import { onPackageWrite } from "../files/project/package-json"
import type { ProjectRecord } from "../registry/registry"
import { ProjectState, type ProjectSurroundings } from "./project-state"
import { UserEditLog } from "./source/user-edits"

/** Each takes watches of the system and looks at its linked media now and then. */
const MOST_WATCHED = 16

/** The projects that something was done with in this run. */
export class ProjectStates {
  /** Those that were last asked to be watched at the end. */
  readonly #states = new Map<ProjectRecord, ProjectState>()
  #shown: ProjectRecord | undefined
  /** Where the next log of a project's edits begins, by the project's id. */
  readonly #nextEdits = new Map<string, number>()

  constructor(readonly surroundings: ProjectSurroundings) {
    // Whichever part of the app writes a package.json, no watcher takes it for somebody else's edit.
    onPackageWrite((path, text) => {
      for (const state of this.#states.values()) {
        const own = join(state.dir, "package.json")
        if (own === resolve(path)) state.noteContent(own, text)
      }
    })
  }

  of(record: ProjectRecord): ProjectState {
    let state = this.#states.get(record)
    if (!state) {
      state = new ProjectState(record, this.surroundings, new UserEditLog(this.#nextEdits.get(record.id)))
      this.#states.set(record, state)
    }
    return state
  }

  /** Also ends the watch of those that nobody has asked for in a long time, but for the one that people have on show. */
  watch(record: ProjectRecord, isShown: boolean): void {
    const state = this.of(record)
    if (isShown) this.#shown = record
    this.#states.delete(record)
    this.#states.set(record, state)
    state.watch()
    const watched = [...this.#states].filter(([, { isFollowed }]) => isFollowed)
    for (const [other, old] of watched.slice(0, -MOST_WATCHED)) if (other !== this.#shown) old.close()
  }

  /** For a project whose folder has another place now, with all that is in it: what was done there can still be undone. */
  move(record: ProjectRecord, dir: string): void {
    const [from, { history }] = [record.dir, this.of(record)]
    this.forget(record)
    record.dir = dir
    history.rebase(from, dir)
    this.of(record).history = history
  }

  /** For a project that is removed or lies elsewhere now: nothing known of its old folder is used for a new one. */
  forget(record: ProjectRecord): void {
    const state = this.#states.get(record)
    if (!state) return
    state.end()
    this.#states.delete(record)
    this.#nextEdits.set(record.id, state.userEdits.position() + 1)
  }

  /** Ends when nobody writes the source of any project any more. */
  async landed(): Promise<void> {
    await Promise.all(Array.from(this.#states.values(), (state) => state.historyTurn(() => state.sourceTurn(noWork))))
  }

  closeAll(): void {
    for (const state of this.#states.values()) state.close()
  }
}

const noWork = async () => {}

import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import { addressOf, fileOf, idOf } from "../../shared/source/address"
import type { RenamedUses } from "../../shared/source/edits"
import { withRenamedUses } from "../../shared/source/renamed-uses"
import { readAppState, writeAppState } from "../files/app-state/app-state"

// What the editor remembers of a project's elements and the composition does not: lanes, zoom, open rows. It lies in the
// profile folder, one file a project, so that no version and no other reader of the source sees it. It outlasts the
// project: one that comes back from the trash looks as it did.

const SAVE_AFTER_MS = 300

/** A few hundred bytes each. */
const KEPT_GONE = 1000

export type ViewProps = Record<string, unknown>

/** By element address. */
export type ProjectView = Record<string, ViewProps>

export class ViewState {
  readonly #loaded = new Map<string, Promise<ProjectView>>()
  readonly #dirty = new Set<string>()
  /** What couldn't be written, as people then hear. It is tried again with the next change. */
  readonly #unsaved = new Set<string>()
  #saving: Promise<void> | undefined
  #timer: NodeJS.Timeout | undefined

  constructor(readonly profile: string) {}

  /** For showing the project, which doesn't depend on it: a file that can't be read now is tried again. */
  get(project: string): Promise<ProjectView> {
    return this.#read(project).catch(() => ({}))
  }

  #read(project: string): Promise<ProjectView> {
    let view = this.#loaded.get(project)
    if (!view) {
      view = readAppState(this.#file(project), {}, isView)
      this.#loaded.set(project, view)
      view.catch(() => this.#loaded.delete(project))
    }
    return view
  }

  /** Lays props over an element's own; null removes one. */
  async set(project: string, source: string, props: ViewProps): Promise<void> {
    const view = await this.get(project)
    const kept = Object.entries({ ...view[source], ...props }).filter(([, value]) => value != null)
    if (kept.length > 0) view[source] = Object.fromEntries(kept)
    else delete view[source]
    this.#markDirty(project)
  }

  /** Follows an element to its new address; what that address has already stays. */
  async rename(project: string, from: string, to: string): Promise<void> {
    const view = await this.get(project)
    if (from === to || !view[from]) return
    view[to] = { ...view[from], ...view[to] }
    delete view[from]
    this.#markDirty(project)
  }

  /** Follows what components draw to the names that their uses have now. */
  async followUses(project: string, renamed: RenamedUses): Promise<void> {
    const view = await this.get(project)
    const next = withRenamedUses(view, renamed)
    for (const source of Object.keys(view)) delete view[source]
    Object.assign(view, next)
    this.#markDirty(project)
  }

  /** Copies of elements look as their originals do, and lie where those lie. `ids` leads from old ones to new ones. */
  async copy(project: string, ids: Readonly<Record<string, string>>): Promise<void> {
    const view = await this.get(project)
    for (const [source, props] of Object.entries(view)) {
      const copy = copied(source, ids)
      // The project goes on opening with the scene that it did.
      const { active: _, ...others } = props
      if (copy !== source) view[copy] ??= withCopies(others, ids) as ViewProps
    }
    this.#markDirty(project)
  }

  /** For a project that was copied whole. */
  async copyProject(from: string, to: string): Promise<void> {
    const view = await this.get(from)
    if (from === to || Object.keys(view).length === 0) return
    this.#loaded.set(to, Promise.resolve(structuredClone(view)))
    this.#markDirty(to)
  }

  /** Drops elements of these files that are gone, but for the latest: those of another branch come back with it. */
  async prune(project: string, files: readonly string[], stands: (source: string) => boolean): Promise<void> {
    const view = await this.get(project)
    const gone = Object.keys(view)
      .filter((source) => files.includes(fileOf(source)) && !stands(source))
      .slice(0, -KEPT_GONE)
    for (const source of gone) delete view[source]
    if (gone.length > 0) this.#markDirty(project)
  }

  /** Ends when everything that was changed until now is written. */
  async flush(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    while (this.#saving) await this.#saving
    if (this.#dirty.size === 0) return
    this.#saving = this.#save([...this.#dirty]).finally(() => {
      this.#saving = undefined
    })
    this.#dirty.clear()
    await this.#saving
    await this.flush()
  }

  async #save(projects: readonly string[]): Promise<void> {
    for (const project of new Set([...this.#unsaved, ...projects])) {
      const view = await this.#loaded.get(project)
      if (!view) continue
      try {
        await writeAppState(this.#file(project), JSON.stringify(view, null, 1))
        this.#unsaved.delete(project)
      } catch {
        this.#unsaved.add(project)
      }
    }
  }

  #markDirty(project: string): void {
    this.#dirty.add(project)
    this.#timer ??= setTimeout(() => void this.flush(), SAVE_AFTER_MS)
  }

  /** An id comes from the package.json of any folder that was opened, and must not lead elsewhere. */
  #file(project: string): string {
    return join(this.profile, "view-state", `${project.replace(/[^\w-]/g, "")}.json`)
  }
}

function isView(value: unknown): value is ProjectView {
  return isRecord(value)
}

/** An address with the ids of a copy in the places of the first ones. */
function copied(address: string, ids: Readonly<Record<string, string>>): string {
  const file = fileOf(address)
  if (!file) return address
  const id = idOf(address).replace(/%[\dA-F]{2}|[\w-]+/g, (word) => (Object.hasOwn(ids, word) ? ids[word]! : word))
  return addressOf(file, id)
}

/** What is remembered names other elements by their addresses, as keys and as values. */
function withCopies(value: unknown, ids: Readonly<Record<string, string>>): unknown {
  if (typeof value === "string") return copied(value, ids)
  if (Array.isArray(value)) return value.map((each) => withCopies(each, ids))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [copied(name, ids), withCopies(each, ids)]))
}

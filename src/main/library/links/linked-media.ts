import { readlink, realpath } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { isRecord } from "../../../shared/is-record"
import { readAppState, writeAppState } from "../../files/app-state/app-state"
import { jsonText } from "../../files/content/json"
import { ifMissing, ifUnreadable } from "../../files/if-missing"
import { exists, isBelow, realFolder } from "../../files/paths"
import { serial } from "../../files/serial"
import type { ProjectRecord } from "../../registry/registry"
import { assetsDir, libraryEntries } from "../footage-store/library"

/** By the project's id. */
type Linked = Record<string, string[]>

/** Where the ids of projects stand whose folder was away when the app looked at what is linked into them. */
const UNSEEN = "unseen"

/**
 * The files and folders that people linked into their projects from elsewhere, which the projects' agents may look at. A
 * link in a project doesn't tell who made it, so this lies with the app's own files.
 */
export class LinkedMedia {
  #linked: Promise<Linked> | undefined
  #projects: readonly ProjectRecord[] = []

  constructor(private readonly file: string) {}

  async of(project: string): Promise<readonly string[]> {
    const linked = await this.#read()
    if (linked[UNSEEN]?.includes(project)) await this.#lookAgain(linked)
    return linked[project] ?? []
  }

  async note(project: string, targets: readonly string[]): Promise<void> {
    const linked = await this.#read()
    const known = linked[project] ?? []
    linked[project] = [...new Set([...known, ...targets])]
    if (linked[project].length > known.length) await this.#save(linked)
  }

  /** Before the app kept this, all links that it knew of were as good as one another. */
  async adopt(projects: readonly ProjectRecord[]): Promise<void> {
    this.#projects = projects
    const linked = await this.#read()
    if (!(await exists(this.file))) {
      linked[UNSEEN] = projects.map(({ id }) => id)
      // Also where there are none: whatever comes from now on is not taken for the person's.
      await this.#save(linked)
    }
    await this.#lookAgain(linked)
  }

  async #lookAgain(linked: Linked): Promise<void> {
    for (const { id, dir } of this.#projects) {
      if (!linked[UNSEEN]?.includes(id) || !(await exists(dir).catch(ifUnreadable(false)))) continue
      const links = await outsideLinks(dir)
      linked[UNSEEN] = linked[UNSEEN].filter((unseen) => unseen !== id)
      linked[id] = [...new Set([...(linked[id] ?? []), ...links])]
      await this.#save(linked)
    }
  }

  #read(): Promise<Linked> {
    this.#linked ??= readAppState<Linked>(this.file, {}, isLinked).catch((error) => {
      this.#linked = undefined
      throw error
    })
    return this.#linked
  }

  #save(linked: Linked): Promise<void> {
    return serial(this.file, () => writeAppState(this.file, jsonText(linked)))
  }
}

const isLinked = (value: unknown): value is Linked =>
  isRecord(value) && Object.values(value).every((targets) => Array.isArray(targets))

/** Where the links of a project's library lead that leave it, also while that is away. */
export async function outsideLinks(dir: string): Promise<string[]> {
  const { links } = await libraryEntries(dir)
  const home = await realFolder(dir)
  const targetOf = async (entry: string) => {
    const holder = await realpath(dirname(entry))
    return realFolder(resolve(holder, await readlink(entry)))
  }
  // One that has gone meanwhile leads nowhere.
  const targets = await Promise.all(links.map((path) => targetOf(join(assetsDir(dir), path)).catch(ifMissing(home))))
  return targets.filter((target) => !isBelow(home, target))
}

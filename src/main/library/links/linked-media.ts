import { realpath } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../../shared/is-record"
import { readAppState, writeAppState } from "../../files/app-state"
import { jsonText } from "../../files/json"
import { exists, isBelow } from "../../files/paths"
import { serial } from "../../files/serial"
import type { ProjectRecord } from "../../registry/registry"
import { assetsDir, libraryEntries } from "../footage-store/library"

/** By the project's id. */
type Linked = Record<string, string[]>

/**
 * The files and folders that people linked into their projects from elsewhere, which the projects' agents may look at. A
 * link in a project doesn't tell who made it, so this lies with the app's own files.
 */
export class LinkedMedia {
  #linked: Promise<Linked> | undefined

  constructor(private readonly file: string) {}

  async of(project: string): Promise<readonly string[]> {
    return (await this.#read())[project] ?? []
  }

  async note(project: string, targets: readonly string[]): Promise<void> {
    const linked = await this.#read()
    const known = linked[project] ?? []
    linked[project] = [...new Set([...known, ...targets])]
    if (linked[project].length > known.length) await this.#save(linked)
  }

  /** Before the app kept this, all links that it knew of were as good as one another. */
  async adopt(projects: readonly ProjectRecord[]): Promise<void> {
    if (await exists(this.file)) return
    for (const { id, dir } of projects) await this.note(id, await outsideLinks(dir))
    // Also where there were none: whatever comes from now on is not taken for the person's.
    await this.#save(await this.#read())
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

/** Where the links of a project's library lead that leave it. */
export async function outsideLinks(dir: string): Promise<string[]> {
  const { links } = await libraryEntries(dir)
  const home = await realpath(dir).catch(() => dir)
  const targets = await Promise.all(links.map((path) => realpath(join(assetsDir(dir), path)).catch(() => home)))
  return targets.filter((target) => !isBelow(home, target))
}

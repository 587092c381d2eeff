import { readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { ifUnreadable } from "../files/if-missing"
import { writeFileAtomic } from "../files/writing/write-file"

const MAX_BYTES = 512 * 1024

interface Poster {
  path: string
  /** Another one for each picture that was written there. */
  stamp: string
}

/**
 * The frame that the editor last showed of each project. It is this machine's alone, so it lies in the profile folder;
 * pages load what they show of it themselves.
 */
export class Posters {
  readonly #folder: string
  /** By file name. Only the app writes there, so the folder is read once. */
  #stamps: Promise<Map<string, string>> | undefined

  constructor(profile: string) {
    this.#folder = join(profile, "posters")
  }

  /** Tells of any project at once, for a long list of them. */
  async known(): Promise<(project: string) => Poster | null> {
    const stamps = await this.#known()
    return (project) => {
      const stamp = stamps.get(fileName(project))
      return stamp === undefined ? null : { path: this.#pathOf(project), stamp }
    }
  }

  async write(project: string, jpeg: unknown): Promise<void> {
    if (!(jpeg instanceof Uint8Array) || jpeg.length > MAX_BYTES) return
    await writeFileAtomic(this.#pathOf(project), jpeg)
    ;(await this.#known()).set(fileName(project), String(Date.now()))
  }

  async remove(project: string): Promise<void> {
    await rm(this.#pathOf(project), { force: true }).catch(() => {})
    ;(await this.#known()).delete(fileName(project))
  }

  #known(): Promise<Map<string, string>> {
    this.#stamps ??= readdir(this.#folder).then(
      (names) => new Map(names.map((name) => [name, ""])),
      ifUnreadable(new Map()),
    )
    return this.#stamps
  }

  #pathOf(project: string): string {
    return join(this.#folder, fileName(project))
  }
}

/** An id may come from a registry that was edited by hand. */
const fileName = (project: string) => `${project.replace(/[^\w-]/g, "")}.jpg`

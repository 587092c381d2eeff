import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import type { AssetProbe } from "../../shared/media/assets"
import { jsonText } from "../files/json"
import { ownFile, readOwnJson } from "../files/own-files"
import { writeFileAtomic } from "../files/write-file"

const FILE = join(".pelmor", "library-media.json")

export interface KnownMedia {
  kind: "video" | "audio" | "image"
  probed: AssetProbe
}

/**
 * What the library files that a project uses were when they were last found: a clip whose file goes missing keeps its
 * length and its sound.
 */
export class LibraryMedia {
  readonly #known = new Map<string, Promise<Record<string, KnownMedia>>>()

  async get(projectDir: string, address: string): Promise<KnownMedia | undefined> {
    return (await this.#of(projectDir))[address]
  }

  async note(projectDir: string, address: string, media: KnownMedia): Promise<void> {
    const known = await this.#of(projectDir)
    if (JSON.stringify(known[address]) === JSON.stringify(media)) return
    known[address] = media
    await writeFileAtomic(await ownFile(projectDir, FILE), jsonText(known))
  }

  #of(projectDir: string): Promise<Record<string, KnownMedia>> {
    const known =
      this.#known.get(projectDir) ??
      readOwnJson<unknown>(projectDir, FILE, {}).then((kept) =>
        isRecord(kept) ? (kept as Record<string, KnownMedia>) : {},
      )
    this.#known.set(projectDir, known)
    return known
  }
}

import { join } from "node:path"
import { isDeepStrictEqual } from "node:util"
import { isRecord } from "../../shared/is-record"
import type { AssetProbe } from "../../shared/media/assets"
import { jsonText } from "../files/content/json"
import { ifUnreadable } from "../files/if-missing"
import { ownFile, readOwnJson } from "../files/project/own-files"
import { writeFileAtomic } from "../files/writing/write-file"
import type { AssetRecord } from "./manifest/manifest"

const FILE = join(".pelmor", "library-media.json")

export interface KnownMedia {
  kind: "video" | "audio" | "image"
  probed: AssetProbe
}

/**
 * What the files that a project uses were when they were last found: a clip whose file goes missing keeps its length and
 * its sound. By the address of a library's file, or the library path of one of the project's own.
 */
class KnownFiles {
  readonly #known = new Map<string, Promise<Record<string, KnownMedia>>>()

  async get(projectDir: string, address: string): Promise<KnownMedia | undefined> {
    return (await this.#of(projectDir).catch(ifUnreadable<Record<string, KnownMedia>>({})))[address]
  }

  async note(projectDir: string, media: Record<string, KnownMedia>): Promise<void> {
    const known = await this.#of(projectDir)
    if (isDeepStrictEqual({ ...known, ...media }, known)) return
    Object.assign(known, media)
    await writeFileAtomic(await ownFile(projectDir, FILE), jsonText(known))
  }

  #of(projectDir: string): Promise<Record<string, KnownMedia>> {
    const known =
      this.#known.get(projectDir) ??
      readOwnJson<unknown>(projectDir, FILE, {}).then((kept) =>
        isRecord(kept) ? (kept as Record<string, KnownMedia>) : {},
      )
    this.#known.set(projectDir, known)
    // One that can't be read now may be whole, and is not written over.
    known.catch(() => this.#known.delete(projectDir))
    return known
  }
}

export const knownMedia = new KnownFiles()

/** Notes what files were that have left a project's library. */
export async function noteGone(projectDir: string, records: readonly AssetRecord[]): Promise<void> {
  const media = records.flatMap(({ path, kind, probed }): [string, KnownMedia][] => {
    const isPlayed = kind === "video" || kind === "audio" || kind === "image"
    return isPlayed && isRecord(probed) ? [[path, { kind, probed }]] : []
  })
  if (media.length > 0) await knownMedia.note(projectDir, Object.fromEntries(media)).catch(() => {})
}

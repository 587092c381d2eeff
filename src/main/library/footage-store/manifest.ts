import { stat } from "node:fs/promises"
import { isRecord } from "../../../shared/is-record"
import { fileVersion } from "../../files/content/file-version"
import { ifUnreadable } from "../../files/if-missing"
import { parseManifest, recordsOf } from "../manifest/manifest"
import { contentId } from "./content-id"

// `assets.yml` is the library's list, and text, so versions hold it: it tells them which bytes stood at which path.

export interface LibraryFile {
  /** In the library, with forward slashes. */
  path: string
  /** The content id; a folder has none. */
  id?: string
  /** Where its bytes lie, unless that was in another copy of the project. */
  source?: string
}

/** The files that a manifest names, behind the folders that are linked in; none when it has a mistake. */
export function manifestFiles(text: string): LibraryFile[] {
  const manifest = read(text)
  const folders = Array.isArray(manifest.folders) ? manifest.folders.filter(isRecord) : []
  const linked = folders.filter(({ source }) => source !== undefined)
  return [...linked, ...recordsOf(manifest).values()].flatMap(({ path, id, source }) => {
    if (typeof path !== "string" || path.split("/").includes("..")) return []
    return { path, ...(typeof id === "string" && { id }), ...(typeof source === "string" && { source }) }
  })
}

/** The content id of a file; none when it can't be read. */
export async function idOf(source: string): Promise<string | undefined> {
  try {
    const entry = await stat(source)
    return entry.isFile() ? await contentId(await fileVersion(source, entry)) : undefined
  } catch (error) {
    return ifUnreadable(undefined)(error)
  }
}

function read(text: string) {
  try {
    return parseManifest(text)
  } catch {
    return {}
  }
}

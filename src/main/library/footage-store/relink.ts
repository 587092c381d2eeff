import { lstat, readlink, rm } from "node:fs/promises"
import { basename, dirname, isAbsolute, join, resolve } from "node:path"
import { fileVersion } from "../../files/content/file-version"
import { ifMissing, ifUnreadable } from "../../files/if-missing"
import { exists, insideRoot, makeFolder } from "../../files/paths"
import { TEXT_FILE } from "../../projects/source/tracked-files"
import { ingest } from "./ingest"
import { assetsDir, isLinkedIn, libraryEntries } from "./library"
import { isTextFile, linkOutside, linksInto, placeCopy, repairLink, replaceWithLink } from "./links"
import { idOf, type LibraryFile, manifestFiles } from "./manifest"
import { idInStore, storedFiles } from "./store"

// Footage is in no version, only its content id, in the library's list. Going back to a version puts the bytes of
// that id at each path again.

/** Library paths, with forward slashes. */
export interface Relinked {
  relinked: string[]
  /** Their bytes are nowhere to be found. */
  missing: string[]
}

export interface TurnRelinked extends Relinked {
  unlinked: string[]
}

/** Links every library path that a version's `assets.yml` names back to its bytes. No other file is touched. */
export function relink(dir: string, manifest = ""): Promise<Relinked> {
  return linkWanted(dir, manifestFiles(manifest))
}

/** Brings back the footage that one chat turn changed, and no other; the manifests are those of its two sides. */
export async function relinkTurn(dir: string, from = "", to = ""): Promise<TurnRelinked> {
  const [left, wanted] = [manifestFiles(from), manifestFiles(to)]
  const before = new Map(left.map((file) => [file.path, file]))
  const changed = wanted.filter(({ path, id, source }) => {
    const file = before.get(path)
    return !file || file.id !== id || file.source !== source
  })
  const result = { ...(await linkWanted(dir, changed)), unlinked: [] as string[] }

  const staying = new Set(wanted.map(({ path }) => path))
  const storedAt = linksInto(await storedFiles(dir))
  for (const { path, id } of left) {
    const abs = await placeOf(dir, path)
    if (!abs || !id || staying.has(path) || (await storedAt(abs)) !== id) continue
    await rm(abs)
    result.unlinked.push(path)
  }
  return result
}

/** Points links into the store that lead nowhere at their files again: they are relative, and libraries get sorted. */
export async function repairLinks(dir: string): Promise<string[]> {
  const { links } = await libraryEntries(dir)
  const isRepaired = await Promise.all(links.map((path) => repairLink(dir, join(assetsDir(dir), path))))
  return links.filter((_, index) => isRepaired[index])
}

async function linkWanted(dir: string, wanted: readonly LibraryFile[]): Promise<Relinked> {
  const result: Relinked = { relinked: [], missing: [] }
  let stored = await storedFiles(dir)
  let storedAt = linksInto(stored)

  async function put(abs: string, { id, source }: LibraryFile): Promise<"stays" | "relinked" | "missing"> {
    const here = await lstat(abs).catch(ifMissing(undefined))
    const hereId = await storedAt(abs)
    if (id && hereId === id) {
      const bytes = stored.get(id)
      if (bytes && (await isTextFile(abs))) await placeCopy(abs, bytes)
      return "stays"
    }
    const outside = source && isAbsolute(source) && !(await insideRoot(dir, source)) ? source : undefined
    // What was linked is linked again while it is the same: the store may know other bytes by that id.
    const bytes = id && outside && (await idOf(outside)) === id ? undefined : id && stored.get(id)
    if (!bytes && !outside) return here ? "stays" : "missing"
    if (here?.isSymbolicLink() && (await readlink(abs)) === outside) return "stays"
    if (here?.isFile() && !hereId) {
      // The version's own text stands there already.
      if (TEXT_FILE.test(basename(abs))) return "stays"
      const kept = await idInStore(stored, await fileVersion(abs, here))
      if (kept.id === id) return "stays"
      // Somebody comes back for what stands here now.
      if (!kept.twin) {
        const { skipped } = await ingest(dir)
        stored = await storedFiles(dir)
        storedAt = linksInto(stored)
        if (skipped.some((left) => join(assetsDir(dir), left.path) === abs)) return "missing"
      }
    }
    await makeFolder(dirname(abs))
    return (await (bytes ? putBack(abs, bytes) : linkOutside(abs, outside!))) ? "relinked" : "missing"
  }

  for (const file of wanted) {
    const abs = await placeOf(dir, file.path)
    if (!abs) continue
    const outcome = await put(abs, file).catch(() => "missing" as const)
    // The drive that a link leads to may be away.
    if (!(await exists(abs).catch(ifUnreadable(false)))) result.missing.push(file.path)
    else if (outcome !== "stays") result[outcome].push(file.path)
  }
  return result
}

async function putBack(abs: string, bytes: string): Promise<boolean> {
  return (await isTextFile(bytes)) ? placeCopy(abs, bytes) : replaceWithLink(abs, bytes)
}

/** Nothing for a path that leads out of the library, by its text or through a folder that is linked in. */
async function placeOf(dir: string, path: string): Promise<string | undefined> {
  const abs = resolve(assetsDir(dir), path)
  if (abs === assetsDir(dir) || !(await insideRoot(assetsDir(dir), abs))) return undefined
  return (await isLinkedIn(dir, path)) ? undefined : abs
}

import { realpath, rename } from "node:fs/promises"
import { basename, dirname, extname, join, resolve } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { kindOf } from "../../shared/media/assets"
import { notListed } from "../../shared/media/library"
import { noteMoves } from "../files/changes/journal"
import { stillStands } from "../files/content/file-version"
import { insideRoot, isTaken, makeFolder, pathWithin, sameFile } from "../files/paths"
import { serial } from "../files/serial"
import { log } from "../log/log"
import { repairLinks } from "./footage-store/relink"
import { type Renamed, renameRecords } from "./manifest/library-step"
import {
  CHANGED_WITHIN_MS,
  type ManifestChange,
  type ManifestWritten,
  manifestTurn,
  readLibrary,
  rewriteManifest,
} from "./manifest/read-library"

/** Every entry of a library is made, moved and removed in this turn, so that no two take one name. */
export function entryTurn<T>(dir: string, work: () => Promise<T>): Promise<T> {
  return serial(`${dir}#link`, work)
}

/** The full path of a library's entry; fails for one that leads out of the library. */
export async function entryOf(dir: string, path: string, refusal: string): Promise<string> {
  const assets = join(dir, "assets")
  const entry = resolve(assets, path)
  if (entry === assets || !(await insideRoot(assets, entry))) throw invalidInput(refusal)
  return entry
}

/** The library path of an entry that is given by its full path; nothing for one that lies elsewhere. */
export async function pathInLibrary(dir: string, entry: string): Promise<string | undefined> {
  const [assets, folder] = await Promise.all([join(dir, "assets"), dirname(entry)].map((path) => realpath(path)))
  return pathWithin(assets!, join(folder!, basename(entry))) || undefined
}

/** The library path that a name asks for. */
export function renamedPath(from: string, wanted: string): string {
  const path = wanted.replace(/^\/+|\/+$/g, "")
  if (path.split("/").some((part) => ["", ".", ".."].includes(part))) {
    throw invalidInput("Not a library path")
  }
  return withExtension(path, from)
}

/** A new name without an extension keeps the old one, also "Take 1.5" of a film. */
export function withExtension(path: string, from: string): string {
  const isKindLost = kindOf(path) === "other" && kindOf(from) !== "other"
  return extname(path) && !isKindLost ? path : path + extname(from)
}

export interface AssetMove extends Renamed {
  /** What was to be moved: fails where something else, or nothing, has its name by then. */
  seen?: readonly string[]
}

/**
 * Moves files and folders of a library, and their records with them, so that also a file that is away keeps what people
 * noted of it. `change` does the rest of the step. All of it happens or nothing.
 */
export async function moveAssets(
  dir: string,
  moves: readonly AssetMove[],
  change: ManifestChange = (manifest) => moves.reduce(renameRecords, manifest),
): Promise<ManifestWritten> {
  await readLibrary(dir, CHANGED_WITHIN_MS)
  return entryTurn(dir, () =>
    manifestTurn(dir, async () => {
      const done: Renamed[] = []
      const noted = moves.map(({ from, to }) => ({ from: `assets/${from}`, to: `assets/${to}` }))
      if (noted.length > 0) await noteMoves(dir, noted)
      try {
        for (const move of moves) {
          await moveEntry(dir, move)
          done.push(move)
        }
        return await rewriteManifest(dir, change)
      } catch (error) {
        for (const { from, to } of done.toReversed()) {
          await moveEntry(dir, { from: to, to: from }).catch(({ message }) =>
            log("warn", `[library] ${dir}: ${from} stays ${to}: ${message}`),
          )
        }
        throw error
      } finally {
        // A link to what versions keep counts from its own folder.
        if (done.length > 0) await repairLinks(dir).catch(() => {})
      }
    }),
  )
}

async function moveEntry(dir: string, { from, to, seen }: AssetMove): Promise<void> {
  const [old, next] = await Promise.all([from, to].map((path) => entryOf(dir, path, "Path leaves the library")))
  if (seen && !(await stillStands(old!, seen))) throw notListed(from)
  // It left the library since: then only its record moves.
  if (!(await isTaken(old!))) return
  // On a disk that ignores case, a name that changes only its case finds its own file there.
  if ((await isTaken(next!)) && !(await sameFile(old!, next!))) throw new Failure("conflict", `${to} already exists`)
  await makeFolder(dirname(next!))
  await rename(old!, next!)
}

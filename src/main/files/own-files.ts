import type { Stats } from "node:fs"
import { realpath, stat } from "node:fs/promises"
import { dirname, join, relative, resolve, sep } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { readForWriting } from "./content"
import { isBelow, isTaken } from "./paths"

// The guarded way to the files that the app itself uses in a project or a workspace. Such a folder may come from anybody,
// with links in it to private files, to devices that block whoever opens them, or to a whole disk. So no path is put
// together by hand:
//
//   const text = await readOwn(project.dir, "script.md")                        // null for no file
//   await writeFileAtomic(await ownFile(project.dir, "script.md"), text)        // or replaceFile, readJson, …
//   const names = await readdir(await ownFolder(project.dir, "skills"))
//
// Each fails with a sentence that names what it refused. Media is another matter: the library may link to any file.

const TEXT_MAX = 64 * 1024 * 1024

/** Where a file of the folder is, or would be: an ordinary one, which no link leads out to. */
export async function ownFile(home: string, path: string): Promise<string> {
  return (await findFile(home, path)).place
}

/** Where a folder in the folder is, or would be. */
export async function ownFolder(home: string, path: string): Promise<string> {
  const { place, entry } = await find(home, path)
  if (entry && !entry.isDirectory()) throw refusal(home, path, "is no folder")
  return place
}

/** The text of a file, which may be written back; null for no file. */
export async function readOwn(home: string, path: string): Promise<string | null> {
  const { place, entry } = await findFile(home, path)
  if (entry && entry.size > TEXT_MAX) throw refusal(home, path, "is far too large for a text")
  return entry ? readForWriting(place) : null
}

interface Place {
  place: string
  /** None where nothing is yet. */
  entry?: Stats
}

async function findFile(home: string, path: string): Promise<Place> {
  const found = await find(home, path)
  if (found.entry && !found.entry.isFile()) throw refusal(home, path, "is no ordinary file")
  return found
}

/** The place is written as seen from the folder, also where that is reached through a link itself. */
async function find(home: string, path: string): Promise<Place> {
  const [folder, given] = [resolve(home), resolve(home, path)]
  if (!isBelow(folder, given)) throw invalidInput(`${path} is outside of ${home}. Pass a path inside it.`)
  const root = await realpath(folder).catch(ifMissing)
  if (!root) return { place: given }
  const real = await realpath(given).catch(ifMissing)
  if (real && isBelow(root, real)) return { place: join(folder, relative(root, real)), entry: await stat(real) }
  if (real || (await isTaken(given))) throw await linkRefusal(folder, root, given)
  const holder = await find(folder, dirname(given))
  return { place: join(holder.place, relative(dirname(given), given)) }
}

/** Names the link itself, which may be a folder on the way. */
async function linkRefusal(home: string, root: string, path: string): Promise<Failure> {
  const names = relative(home, path).split(sep)
  for (let depth = 1; depth <= names.length; depth++) {
    const link = names.slice(0, depth).join(sep)
    const real = await realpath(join(home, link)).catch(() => undefined)
    if (!real) return refusal(home, link, "is a link that leads nowhere")
    if (!isBelow(root, real)) return refusal(home, link, `is a link to ${real}`)
  }
  return refusal(home, relative(home, path), "keeps changing")
}

function refusal(home: string, path: string, why: string): Failure {
  const rule = "Pelmor uses only ordinary files and folders of the project itself"
  return new Failure("blocked", `${join(home, path)} ${why}, and ${rule}. Put one in its place, or remove it.`)
}

function ifMissing(error: NodeJS.ErrnoException): undefined {
  // A link that leads to itself is there, and leads nowhere.
  if (error.code !== "ENOENT" && error.code !== "ELOOP") throw error
}

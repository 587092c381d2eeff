import type { Stats } from "node:fs"
import { realpath, stat } from "node:fs/promises"
import { basename, dirname, join, relative, resolve, sep } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { parseJsonStrict } from "../content/json"
import { readForWriting } from "../content/read-saved"
import { walkFolder } from "../folders/walk-folder"
import { ifMissing, ifUnusable } from "../if-missing"
import { isBelow, isTaken } from "../paths"
import { type Change, changeText } from "../writing/change-text"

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

/** Years of work are less. */
const TREE_MAX = { entries: 3_000_000, folders: 10_000 }

/** Where a file of the folder is, or would be: an ordinary one, which no link leads out to. */
export async function ownFile(home: string, path: string): Promise<string> {
  return (await findFile(home, path)).place
}

/**
 * Where to write a media file of the library anew. A link that stands there is replaced and never followed: it leads to
 * footage that earlier versions play.
 */
export async function ownMediaPlace(home: string, path: string): Promise<string> {
  return join(await ownFolder(home, dirname(path)), basename(path))
}

/** Where a folder in the folder is, or would be. */
export async function ownFolder(home: string, path: string): Promise<string> {
  const { place, entry } = await find(home, path)
  if (entry && !entry.isDirectory()) throw refusal(home, path, "is no folder")
  return place
}

/**
 * Where a folder is whose files others read by their own ways, such as a library for repositories: nothing in it is a
 * link, a device or a pipe.
 */
export async function ownTree(home: string, path: string): Promise<string> {
  const place = await ownFolder(home, path)
  const { links, others, isWhole } = await walkFolder(place, undefined, TREE_MAX)
  const [odd] = [...links, ...others]
  if (odd !== undefined) throw refusal(home, join(path, odd), "is no ordinary file")
  if (!isWhole) throw refusal(home, path, "holds far too many files")
  return place
}

/** The text of a file, which may be written back; null for no file. */
export async function readOwn(home: string, path: string): Promise<string | null> {
  const { place, entry } = await findFile(home, path)
  if (entry && entry.size > TEXT_MAX) throw refusal(home, path, "is far too large for a text")
  return entry ? readForWriting(place) : null
}

/** The value in a JSON file of the app's own: whatever is wrong with the file, the fallback serves. One that can't be read fails. */
export async function readOwnJson<T>(home: string, path: string, fallback: T): Promise<T> {
  try {
    return parseJsonStrict((await readOwn(home, path)) ?? "", path, fallback)
  } catch (error) {
    return ifUnusable(fallback)(error)
  }
}

/** Changes a text that others write, too. `change` is called again when somebody saves the file meanwhile. */
export async function changeOwnText(home: string, path: string, change: Change): Promise<void> {
  await changeText(await ownFile(home, path), change, () => readOwn(home, path))
}

interface Place {
  place: string
  /** None where nothing is yet. */
  entry?: Stats
}

async function findFile(home: string, path: string): Promise<Place> {
  if (resolve(home, path) === resolve(home)) throw outside(path)
  const found = await find(home, path)
  if (found.entry && !found.entry.isFile()) throw refusal(home, path, "is no ordinary file")
  return found
}

/** The place is written as seen from the folder, also where that is reached through a link itself. */
async function find(home: string, path: string): Promise<Place> {
  const [folder, given] = [resolve(home), resolve(home, path)]
  if (!isBelow(folder, given)) throw outside(path)
  const root = await realpath(folder).catch(ifMissing(undefined))
  if (!root) return { place: given }
  let real = await realpath(given).catch(ifMissing(undefined))
  const isThere = real !== undefined || (await isTaken(given))
  // Somebody else may have made it just now.
  if (isThere) real ??= await realpath(given).catch(ifMissing(undefined))
  if (real && isBelow(root, real)) return { place: join(folder, relative(root, real)), entry: await stat(real) }
  if (isThere) throw await linkRefusal(folder, root, given)
  const holder = await find(folder, dirname(given))
  return { place: join(holder.place, relative(dirname(given), given)) }
}

/** Names the link itself, which may be a folder on the way. */
async function linkRefusal(home: string, root: string, path: string): Promise<Failure> {
  const names = relative(home, path).split(sep)
  for (let depth = 1; depth <= names.length; depth++) {
    const link = names.slice(0, depth).join(sep)
    const real = await realpath(join(home, link)).catch(ifMissing(undefined))
    if (!real) return refusal(home, link, "is a link that leads nowhere")
    if (!isBelow(root, real)) return refusal(home, link, `is a link to ${real}`)
  }
  return refusal(home, relative(home, path), "keeps changing")
}

const outside = (path: string) => invalidInput(`${path} is outside the project`)

function refusal(home: string, path: string, why: string): Failure {
  const rule = "Pelmor uses only ordinary files and folders of the project itself"
  return new Failure("blocked", `${join(home, path)} ${why}, and ${rule}. Put one in its place, or remove it.`)
}

import type { Dirent, Stats } from "node:fs"
import { lstat, readdir, readlink, realpath, stat } from "node:fs/promises"
import { join, resolve } from "node:path"
import { type AssetKind, kindOf } from "../../../shared/media/assets"
import { isBelow } from "../../files/paths"
import { isDownload } from "../../projects/source/file-kinds"
import { repairLink } from "../footage-store/links"
import { idOfStoreName, storeDir } from "../footage-store/store"
import { sequenceFrames } from "../numbered-frames"

// What lies in a project's `assets` folder. What can't be reached now is told apart from what is not there: a drive
// that isn't plugged in takes nothing out of the library.

const DEEPEST = 6

export interface Found {
  /** In the library, with forward slashes. */
  path: string
  /** The entry itself. */
  entry: string
  /** Where its bytes are. What versions keep counts as lying where its link stands. */
  source: string
  kind: AssetKind
  /** In bytes; of a sequence the number of frames. */
  size: number
  /** Milliseconds, with their fraction. */
  mtime: number
  /** Of a sequence, the full paths in order. */
  frames?: string[]
  /** Its bytes lie outside of the library. */
  isLinked: boolean
  /** The name by which versions keep its bytes, if it is a link to them. */
  keptId?: string
  /** The file has another name, too, which may be one in the store of versions. */
  hasTwins: boolean
}

type Origin = Pick<Found, "source" | "keptId">

/** The real folders of the library itself, and of what versions keep. */
interface Ground {
  project: string
  root: string
  store: string
}

export interface Folder {
  path: string
  /** Where it is, if that is outside of the library. */
  source?: string
}

export interface Walk {
  files: Found[]
  folders: Folder[]
  /** Places that can't be read now; "" is the library as a whole. */
  offline: string[]
  /** What its links lead to outside of the project. */
  targets: string[]
  /** Those of its links that lead nowhere now. */
  deadLinks: DeadLink[]
}

export interface DeadLink {
  path: string
  target: string
}

/** The place that is on record: a project moves and is copied with what lies in it, so that has none. */
export const recordedSource = ({ source, isLinked }: Found) => (isLinked ? source : undefined)

interface Place {
  path: string
  /** The full path through the library, and the real one. */
  at: string
  real: string
  depth: number
  /** The real folders that it lies in. */
  within: readonly string[]
}

export async function walkAssets(dir: string): Promise<Walk> {
  const at = join(dir, "assets")
  const entry = await lstat(at).catch((error: NodeJS.ErrnoException) => error)
  if (entry instanceof Error && entry.code === "ENOENT") return NOTHING
  const isLink = !(entry instanceof Error) && entry.isSymbolicLink()
  const targets = isLink ? [resolve(dir, await readlink(at))] : []
  const real = await realpath(at).catch(() => undefined)
  const names = await readdir(at).catch(() => undefined)
  if (!real || !names || (isLink && isLeftBehind(names))) return { ...NOTHING, offline: [""], targets }
  const ground = { project: dir, root: real, store: await realpath(storeDir(dir)).catch(() => storeDir(dir)) }
  const walk = await walkNames({ path: "", at, real, depth: 0, within: [real] }, names, ground)
  return { ...walk, targets: [...targets, ...walk.targets] }
}

/** A drive that isn't plugged in may leave the empty folder where it was. */
const isLeftBehind = (names: readonly string[]) => names.length === 0

const NOTHING: Walk = { files: [], folders: [], offline: [], targets: [], deadLinks: [] }

async function walkNames(folder: Place, names: readonly string[], ground: Ground): Promise<Walk> {
  const shown = names.filter((name) => !name.startsWith(".") && !isDownload(name)).sort()
  const walks = await Promise.all(shown.map((name) => look(folder, name, ground)))
  return {
    files: walks.flatMap(({ files }) => files),
    folders: walks.flatMap(({ folders }) => folders),
    offline: walks.flatMap(({ offline }) => offline),
    targets: walks.flatMap(({ targets }) => targets),
    deadLinks: walks.flatMap(({ deadLinks }) => deadLinks),
  }
}

async function look(folder: Place, name: string, ground: Ground): Promise<Walk> {
  const path = folder.path ? `${folder.path}/${name}` : name
  const at = join(folder.at, name)
  const place = { ...folder, path, at, real: join(folder.real, name) }
  const entry = await lstat(at).catch((error: NodeJS.ErrnoException) => error)
  if (entry instanceof Error) return { ...NOTHING, offline: entry.code === "ENOENT" ? [] : [path] }
  if (!entry.isSymbolicLink()) return lookAt(place, entry, { source: place.real }, ground)

  const target = resolve(folder.real, await readlink(at).catch(() => ""))
  const real = await realpath(at).catch(() => undefined)
  const found = await stat(at).catch(() => undefined)
  const isKept = isBelow(ground.store, real ?? target)
  const targets = isKept ? [] : [target]
  if (!found && (await repairLink(ground.project, at))) return look(folder, name, ground)
  const isLeft = found?.isDirectory() && isLeftBehind(await readdir(at).catch(() => [""]))
  if (!real || !found || isLeft) return { ...NOTHING, offline: [path], targets, deadLinks: [{ path, target }] }
  const origin = isKept ? { source: place.real, keptId: idOfStoreName(real) ?? undefined } : { source: real }
  const walk = await lookAt({ ...place, real }, found, origin, ground)
  return { ...walk, targets: [...targets, ...walk.targets] }
}

/** Stills that were linked one by one are pictures of their own, however they are numbered. */
async function holdsImports(
  { at, real }: Place,
  entries: readonly Dirent[],
  { project, root }: Ground,
): Promise<boolean> {
  if (!isBelow(root, real)) return false
  const links = entries.filter((entry) => entry.isSymbolicLink())
  const targets = await Promise.all(links.map(({ name }) => readlink(join(at, name)).catch(() => "")))
  return targets.some((target) => !isBelow(project, resolve(real, target)))
}

async function lookAt(place: Place, found: Stats, origin: Origin, ground: Ground): Promise<Walk> {
  const { path, at, real, depth, within } = place
  const isLinked = !isBelow(ground.root, origin.source)
  const hasTwins = found.isFile() && found.nlink > 1
  const file = { ...origin, path, entry: at, mtime: found.mtimeMs, isLinked, hasTwins }
  if (found.isFile()) return { ...NOTHING, files: [{ ...file, kind: kindOf(path), size: found.size }] }
  if (!found.isDirectory()) return NOTHING

  const entries = await readdir(at, { withFileTypes: true }).catch(() => undefined)
  if (!entries) return { ...NOTHING, folders: [{ path }], offline: [path] }
  const names = entries.map(({ name }) => name)
  const frames = sequenceFrames(names)?.map((name) => join(at, name))
  if (frames && !(await holdsImports(place, entries, ground)))
    return { ...NOTHING, files: [{ ...file, kind: "sequence", size: frames.length, frames }] }

  const folder = { path, ...(isLinked && { source: origin.source }) }
  // A link to a folder that it lies in would show the same files again and again.
  const isEntered = depth < DEEPEST && !within.includes(real)
  if (!isEntered) return { ...NOTHING, folders: [folder] }
  const below = await walkNames({ ...place, depth: depth + 1, within: [...within, real] }, names, ground)
  return { ...below, folders: [folder, ...below.folders] }
}

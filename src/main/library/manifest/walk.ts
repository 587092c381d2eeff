import type { Dirent, Stats } from "node:fs"
import { lstat, readdir, readlink, realpath, stat } from "node:fs/promises"
import { join, resolve } from "node:path"
import pLimit, { type LimitFunction } from "p-limit"
import { type AssetKind, kindOf } from "../../../shared/media/assets"
import { versionOf } from "../../files/content/file-version"
import { ifUnreadable } from "../../files/if-missing"
import { isBelow } from "../../files/paths"
import { isDownload } from "../../projects/source/file-kinds"
import { repairLink } from "../footage-store/links"
import { idOfStoreName, storeDir } from "../footage-store/store"
import { sequenceFrames } from "../numbered-frames"

// What lies in a project's `assets` folder. What can't be reached now is told apart from what is not there: a drive
// that isn't plugged in takes nothing out of the library.

/** Cameras write their clips eight folders deep. */
const DEEPEST = 32

/** A link may lead to a whole disk. */
const LINKED_MAX = 20_000
const ALL_MAX = 100_000

/** Whoever else waits for a disk has a turn in between. */
const LOOKED_AT_ONCE = 32

/** So many entries may still be looked at, here and in all that this lies in. */
class Budget {
  constructor(
    public left: number,
    readonly around?: Budget,
  ) {}

  /** Whether there is as much left. */
  spend(entries: number): boolean {
    if (this.left >= 0) this.left -= entries
    return this.left >= 0 && (this.around?.spend(entries) ?? true)
  }
}

/** The linked folders that were found to be too large, by where they are and when they last changed. */
const tooLarge = new Set<string>()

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
  version: string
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
  turn: LimitFunction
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
  /** What its links lead to outside of the project, with all folders in there. */
  targets: string[]
  /** Those of its links that lead nowhere now. */
  deadLinks: DeadLink[]
  /** Folders with too many files to list; "" is the library as a whole. */
  tooLarge: string[]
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
  budget: Budget
}

export async function walkAssets(dir: string): Promise<Walk> {
  const at = join(dir, "assets")
  const entry = await lstat(at).catch((error: NodeJS.ErrnoException) => error)
  if (entry instanceof Error && entry.code === "ENOENT") return NOTHING
  const isLink = !(entry instanceof Error) && entry.isSymbolicLink()
  const targets = isLink ? [resolve(dir, await readlink(at))] : []
  const real = await realpath(at).catch(ifUnreadable(undefined))
  const names = await readdir(at).catch(ifUnreadable(undefined))
  if (!real || !names || (isLink && isLeftBehind(names))) return { ...NOTHING, offline: [""], targets }
  const [project, store] = await Promise.all(
    [dir, storeDir(dir)].map((path) => realpath(path).catch(ifUnreadable(path))),
  )
  const ground = { project: project!, root: real, store: store!, turn: pLimit(LOOKED_AT_ONCE) }
  const budget = new Budget(ALL_MAX)
  const walk = await walkNames({ path: "", at, real, depth: 0, within: [real], budget }, names, ground)
  if (budget.left < 0) return { ...NOTHING, offline: [""], targets, tooLarge: [""] }
  return { ...walk, targets: [...targets, ...walk.targets] }
}

/** A drive that isn't plugged in may leave the empty folder where it was. */
const isLeftBehind = (names: readonly string[]) => names.length === 0

const NOTHING: Walk = { files: [], folders: [], offline: [], targets: [], deadLinks: [], tooLarge: [] }

async function walkNames(folder: Place, names: readonly string[], ground: Ground): Promise<Walk> {
  const shown = names.filter((name) => !name.startsWith(".") && !isDownload(name)).sort()
  if (!folder.budget.spend(shown.length)) return NOTHING
  const walks = await Promise.all(shown.map((name) => look(folder, name, ground)))
  return {
    files: walks.flatMap(({ files }) => files),
    folders: walks.flatMap(({ folders }) => folders),
    offline: walks.flatMap(({ offline }) => offline),
    targets: walks.flatMap(({ targets }) => targets),
    deadLinks: walks.flatMap(({ deadLinks }) => deadLinks),
    tooLarge: walks.flatMap(({ tooLarge }) => tooLarge),
  }
}

async function look(folder: Place, name: string, ground: Ground): Promise<Walk> {
  const path = folder.path ? `${folder.path}/${name}` : name
  const at = join(folder.at, name)
  const place = { ...folder, path, at, real: join(folder.real, name) }
  const entry = await ground.turn(async () =>
    folder.budget.left < 0 ? undefined : lstat(at).catch((error: NodeJS.ErrnoException) => error),
  )
  if (!entry) return NOTHING
  if (entry instanceof Error) return { ...NOTHING, offline: entry.code === "ENOENT" ? [] : [path] }
  if (!entry.isSymbolicLink()) return lookAt(place, entry, { source: place.real }, ground)

  const [target, real, found] = await ground.turn(async () => [
    resolve(folder.real, await readlink(at).catch(ifUnreadable(""))),
    await realpath(at).catch(ifUnreadable(undefined)),
    await stat(at).catch(ifUnreadable(undefined)),
  ])
  const isKept = isBelow(ground.store, real ?? target)
  const targets = isKept ? [] : [target]
  if (!found && (await repairLink(ground.project, at))) return look(folder, name, ground)
  const isLeft = found?.isDirectory() && isLeftBehind(await readdir(at).catch(ifUnreadable([""])))
  if (!real || !found || isLeft) return { ...NOTHING, offline: [path], targets, deadLinks: [{ path, target }] }
  const origin = isKept ? { source: place.real, keptId: idOfStoreName(real) ?? undefined } : { source: real }
  // A folder that holds the project would list the project's own files once more, and its lists of them.
  if (real === ground.project) return { ...NOTHING, targets }

  const stamp = `${real}:${found.mtimeMs}`
  const budget = new Budget(tooLarge.has(stamp) ? -1 : LINKED_MAX, folder.budget)
  const walk = budget.left < 0 ? NOTHING : await lookAt({ ...place, real, budget }, found, origin, ground)
  if (budget.left >= 0) return { ...walk, targets: [...targets, ...walk.targets] }
  tooLarge.add(stamp)
  return { ...NOTHING, folders: [{ path, source: real }], offline: [path], targets, tooLarge: [path] }
}

/** Stills that were linked one by one are pictures of their own, however they are numbered. */
async function holdsImports(
  { at, real }: Place,
  entries: readonly Dirent[],
  { project, root }: Ground,
): Promise<boolean> {
  if (!isBelow(root, real)) return false
  const links = entries.filter((entry) => entry.isSymbolicLink())
  const targets = await Promise.all(links.map(({ name }) => readlink(join(at, name)).catch(ifUnreadable(""))))
  return targets.some((target) => !isBelow(project, resolve(real, target)))
}

async function lookAt(place: Place, found: Stats, origin: Origin, ground: Ground): Promise<Walk> {
  const { path, at, real, depth, within } = place
  const isLinked = !isBelow(ground.root, origin.source)
  const hasTwins = found.isFile() && found.nlink > 1
  const file = { ...origin, path, entry: at, mtime: found.mtimeMs, version: versionOf(found), isLinked, hasTwins }
  if (found.isFile()) return { ...NOTHING, files: [{ ...file, kind: kindOf(path), size: found.size }] }
  if (!found.isDirectory()) return NOTHING

  if (real === ground.project) return NOTHING
  const entries = await ground.turn(async () =>
    place.budget.left < 0 ? [] : readdir(at, { withFileTypes: true }).catch(ifUnreadable(undefined)),
  )
  if (!entries) return { ...NOTHING, folders: [{ path }], offline: [path] }
  const names = entries.map(({ name }) => name)
  const frames = sequenceFrames(names)?.map((name) => join(at, name))
  const targets = isLinked ? [origin.source] : []
  if (frames && !(await holdsImports(place, entries, ground)))
    return { ...NOTHING, files: [{ ...file, kind: "sequence", size: frames.length, frames }], targets }

  const folder = { path, ...(isLinked && { source: origin.source }) }
  // A link to a folder that it lies in would show the same files again and again.
  const isEntered = depth < DEEPEST && !within.includes(real)
  if (!isEntered) return { ...NOTHING, folders: [folder] }
  const below = await walkNames({ ...place, depth: depth + 1, within: [...within, real] }, names, ground)
  return { ...below, folders: [folder, ...below.folders], targets: [...targets, ...below.targets] }
}

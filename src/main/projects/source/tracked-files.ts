import { lstat, readFile } from "node:fs/promises"
import { basename, join } from "node:path"
import { utf8 } from "../../files/content/read-saved"
import { type FolderWalk, walkFolder } from "../../files/folders/walk-folder"
import { ifMissing, ifUnreadable } from "../../files/if-missing"

// What a version holds: the text of a project, which is the edit. Footage, outputs, packages and the data of tools are
// never part of it, whatever the project's own ignore files say.

/** The sources of a composition, and the text that travels with them. */
export const TEXT_EXTENSIONS =
  "ts tsx js jsx mjs cjs json yml yaml css md txt srt vtt htm html glsl wgsl svg lottie".split(" ")

export const TEXT_FILE = new RegExp(`\\.(${TEXT_EXTENSIONS.join("|")})$`, "i")

/** Never looked into, at any depth. */
const UNTRACKED_DIRS: ReadonlySet<string> = new Set(["exports", "node_modules", "cache", "dist"])

export const holdsTracked = (folder: string) => !folder.startsWith(".") && !UNTRACKED_DIRS.has(folder)

/** The largest file that a version holds. */
export const TEXT_MAX = 4 * 1024 * 1024
const TOTAL_MAX = 64 * 1024 * 1024
const FILES_MAX = 5000

const READ_AT_ONCE = 32

const LIBRARY = "assets"

export interface Tracked {
  /** Texts by their path in the project, with forward slashes. */
  files: Map<string, string>
  /** Some file did not fit. */
  partial: boolean
}

/** Reads what a version of the project would hold now. Which files the limits cut off is the same at each reading. */
export async function readTracked(dir: string): Promise<Tracked> {
  const files = new Map<string, string>()
  let total = 0
  const walk = await walkFilm(dir, holdsTracked)
  const paths = walk.files.filter((path) => isTextName(basename(path)))
  let partial = !walk.isWhole
  for (let at = 0; at < paths.length; at += READ_AT_ONCE) {
    if (files.size === FILES_MAX) return { files, partial: true }
    const batch = paths.slice(at, at + READ_AT_ONCE)
    const found = await Promise.all(batch.map((path) => readSmall(join(dir, path))))
    for (const [index, path] of batch.entries()) {
      const { size, bytes } = found[index]!
      // A text of that size among the media is footage.
      if (size > TEXT_MAX) partial ||= !path.startsWith("assets/")
      else if (files.size === FILES_MAX || total + size > TOTAL_MAX) partial = true
      else {
        const text = bytes && utf8(bytes)
        if (text == null) continue
        total += size
        files.set(path, text)
      }
    }
  }
  return { files, partial }
}

/**
 * The files of a project, those of the film itself before its library: thousands of icons there never leave out the film
 * where a limit cuts the list short.
 */
export async function walkFilm(dir: string, entered: (name: string) => boolean): Promise<FolderWalk> {
  const library = join(dir, LIBRARY)
  const own = await walkFolder(dir, (path, name) => path !== LIBRARY && entered(name))
  // No link is followed.
  if (!(await lstat(library).catch(ifMissing(undefined)))?.isDirectory()) return own
  const media = await walkFolder(library, (_path, name) => entered(name))
  const all = (kind: "files" | "links" | "others") => [...own[kind], ...media[kind].map((path) => `${LIBRARY}/${path}`)]
  return { files: all("files"), links: all("links"), others: all("others"), isWhole: own.isWhole && media.isWhole }
}

/** Whether the limits may have cut a version of these files short: then a file that it lacks need not have been gone. */
export function mayBeCutShort(files: ReadonlyMap<string, string>): boolean {
  let total = 0
  for (const text of files.values()) total += Buffer.byteLength(text)
  return files.size >= FILES_MAX || total > TOTAL_MAX - TEXT_MAX
}

/** Whether a version may hold a path, by its folders and its name. */
export function trackable(path: string): boolean {
  const folders = path.split("/")
  const name = folders.pop()!
  return isTextName(name) && folders.every(holdsTracked)
}

/** Whether a version holds a file of the library as text, so that it stays an ordinary file that people can edit. */
export function textAsset(name: string, size: number, bytes?: Uint8Array): boolean {
  return isTextName(name) && size <= TEXT_MAX && (!bytes || utf8(bytes) !== null)
}

/** Nothing for a file that has gone. One that can't be read now counts as too large to be held. */
async function readSmall(path: string): Promise<{ size: number; bytes?: Buffer }> {
  const read = async () => {
    const { size } = await lstat(path)
    return size > TEXT_MAX ? { size } : { size, bytes: await readFile(path) }
  }
  return read()
    .catch(ifMissing({ size: 0 }))
    .catch(ifUnreadable({ size: Number.POSITIVE_INFINITY }))
}

function isTextName(name: string): boolean {
  return TEXT_FILE.test(name) && !name.startsWith(".")
}

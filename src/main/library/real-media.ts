import { open, readFile, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import { isRecord } from "../../shared/is-record"
import { kindOf } from "../../shared/media/assets"
import { walkFolder } from "../files/folders/walk-folder"
import { ifMissing } from "../files/if-missing"
import { probe } from "../media/probe"

// Whether a file holds what its name promises. What an agent takes into a library or a skill is there for all others to
// read, and a name says nothing of a key or a letter.

const TEXT_MAX = 64 * 1024 * 1024
const HEAD_BYTES = 16 * 1024

/** How files of pictures begin. */
const PICTURE = /^(\x89PNG|\xff\xd8\xff|GIF8|RIFF.{4}WEBP|BM|.{4}ftyp|II\*|MM\0|[^\0]*<svg[\s>])/s

/** Whether a file can be seen or heard. */
export async function isPlayable(path: string): Promise<boolean> {
  const { type } = await probe(path)
  // To the prober a picture is one by its name.
  return type === "image" ? PICTURE.test(await headOf(path)) : type !== "other" && type !== "transcript"
}

async function headOf(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
    return buffer.toString("latin1", 0, bytesRead)
  } finally {
    await file.close()
  }
}

/** The first file, in a folder too, that is neither media nor captions. */
export async function firstOther(path: string): Promise<string | undefined> {
  if (!(await stat(path)).isDirectory()) return (await isMedia(path)) ? undefined : path
  const { files, links } = await walkFolder(path, (_path, name) => !name.startsWith("."))
  for (const name of [...files, ...links].filter((name) => !basename(name).startsWith("."))) {
    const found = await stat(join(path, name)).catch(ifMissing(undefined))
    const other = found && (await firstOther(join(path, name)))
    if (other !== undefined) return other
  }
}

async function isMedia(path: string): Promise<boolean> {
  return (await isPlayable(path)) || (kindOf(path) === "transcript" && (await hasTimedWords(path)))
}

async function hasTimedWords(path: string): Promise<boolean> {
  if ((await stat(path)).size > TEXT_MAX) return false
  const text = await readFile(path, "utf8")
  if (!/\.json$/i.test(path)) return /\d\d:\d\d[.,]\d{3}\s*-->/.test(text)
  try {
    const said: unknown = JSON.parse(text)
    const segments = isRecord(said) ? said.segments : said
    return Array.isArray(segments) && segments.every((segment) => isRecord(segment) && Array.isArray(segment.words))
  } catch {
    return false
  }
}

// Where the pictures that a tool makes are kept, for agents to read as files.

import { AsyncLocalStorage } from "node:async_hooks"
import { randomBytes } from "node:crypto"
import { lstat, mkdtemp, readdir, rm, rmdir, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, dirname, extname, isAbsolute, join } from "node:path"
import { invalidInput } from "../../shared/failure"
import { kindOf } from "../../shared/media/assets"
import { ifMissing } from "../files/if-missing"
import { makeFolder } from "../files/paths"
import { madeFiles } from "../files/project/made-files"
import { heldFolder } from "./held-files"
import type { ToolImage } from "./tool"

/** An agent sees so many pictures in the answer itself, if none is larger; the others it reads as files. */
export const INLINE_MAX_IMAGES = 4
export const INLINE_MAX_BYTES = 1024 * 1024

/** The temporary folder of an agent that doesn't see everybody's. */
const temporary = new AsyncLocalStorage<string>()

/** Runs a tool for an agent; what it makes without being told where goes into this folder, if there is one. */
export const withTemporary = <Result>(folder: string | undefined, work: () => Result): Result =>
  folder === undefined ? work() : temporary.run(folder, work)

export interface NamedImage {
  timecode: string
  png: Uint8Array
}

export function requireAbsolute(path: string, field = "output"): void {
  if (isAbsolute(path)) return
  throw invalidInput(`${field} must be an absolute path, and "${path}" is not. Pass the full path.`)
}

/** What agents look at once, and use in no film. */
const LOOKS: ReadonlySet<string> = new Set(["capture", "screenshot", "filmstrip", "waveform", "footage", "segment"])
/** Whoever goes back to an earlier one finds it: some 100 MB, which on many systems is memory. */
const MOST_LOOKS = 200
/** Their temporary folders, the oldest first. */
const looks: string[] = []

/** The folder asked for, which is made if need be, or a new temporary one that only its owner can enter. */
export async function outputFolder(output: string | undefined, prefix: string): Promise<string> {
  if (!output) {
    const folder = await mkdtemp(join(temporary.getStore() ?? tmpdir(), `pelmor-${prefix}-`))
    if (LOOKS.has(prefix) && looks.push(folder) > MOST_LOOKS) void removeLook(looks.shift()!).catch(() => {})
    return folder
  }
  requireAbsolute(output)
  try {
    await makeFolder(output)
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    const why = code ?? message
    throw invalidInput(`output must be a folder, and ${output} could not be used as one (${why}). Pass another folder.`)
  }
  return output
}

/** What somebody else has put there stays, and the folder with it. */
async function removeLook(folder: string): Promise<void> {
  if (!(await lstat(folder)).isDirectory()) return
  const made = await madeFiles()
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (await made.has(path)) await rm(path)
  }
  await rmdir(folder)
}

/** Writes what a tool made. Where somebody else's file stands, it gets the next free name: gives its path. */
export async function saveOutput(path: string, data: string | Uint8Array): Promise<string> {
  const folder = dirname(path)
  const saved = await (await madeFiles()).save(join(heldFolder(folder), basename(path)), data)
  return join(folder, basename(saved))
}

/** The file asked for, or a new name in the folder asked for or in a temporary one. It is for `saveOutput`. */
export async function outputFile(output: string | undefined, kind: string, extension: string): Promise<string> {
  const name = `pelmor-${kind}-${randomBytes(4).toString("hex")}.${extension}`
  if (!output) return join(await outputFolder(undefined, kind), name)
  requireAbsolute(output)
  const isFolder = await stat(output).then((entry) => entry.isDirectory(), ifMissing(false))
  if (isFolder) return join(output, name)
  const ending = extname(output)
  if (kindOf(output) === "other" || ending.toLowerCase() === `.${extension}`) return output
  throw invalidInput(`output ends in ${ending}, but a .${extension} file is written. End it in that, or pass a folder.`)
}

/** Writes the pictures side by side, each under its timecode. */
export async function saveImages(
  folder: string,
  pictures: readonly NamedImage[],
): Promise<{ output: { images: { timecode: string; path: string }[] }; images: ToolImage[] }> {
  const saved = await Promise.all(
    pictures.map(async ({ timecode, png }) => {
      return { timecode, png, path: await saveOutput(join(folder, `${timecode}.png`), png) }
    }),
  )
  return {
    output: { images: saved.map(({ timecode, path }) => ({ timecode, path })) },
    images: saved.map(({ path, png }) => ({ path, png })),
  }
}

export function refuseSheetsWithSeparate(separate?: boolean, perSheet?: number): void {
  if (!separate || perSheet === undefined) return
  throw invalidInput("perSheet arranges contact sheets, and separate turns them off. Pass only one of them.")
}

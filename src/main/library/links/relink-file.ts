import { readdir, stat } from "node:fs/promises"
import { basename, dirname, isAbsolute, join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { kindOf } from "../../../shared/media/assets"
import { type Asset, type Library, notListed } from "../../../shared/media/library"
import { ifMissing, ifUnreadable } from "../../files/if-missing"
import { probe } from "../../media/probe"
import { entryOf, entryTurn } from "../move-asset"
import { relinkEntry } from "./relink-entry"

// A file that is away, or linked, is pointed at where it is now, and others that went with it are found beside it.

/** Clips of another length than this play other frames. */
const SAME_LENGTH_SECONDS = 0.1

export interface RelinkedFile {
  path: string
  /** What is different about the new file. */
  note?: string
  /** Other files that are away and have one of their name in the same folder as the new one. */
  others: { path: string; target: string }[]
}

/** Gives the file as it was, where its bytes are now, and the link that it is reached through. */
export async function relinkFile(
  dir: string,
  { assets, broken }: Library,
  { path, target }: RelinkedFile["others"][number],
): Promise<{ asset: Asset; place: string; link: string }> {
  if (!isAbsolute(target)) throw invalidInput("The file to relink to must be an absolute path")
  await entryOf(dir, path, `${path} would be outside the project`)
  const found = await stat(target).catch(ifMissing(undefined))
  const asset = assets.find((asset) => asset.path === path)
  const isSequence = asset?.kind === "sequence"
  const isItsFolder = isSequence && found?.isDirectory()
  if (!found?.isFile() && !isItsFolder) throw invalidInput(`${target} cannot be read. Pick a file that is there now.`)
  if (!asset) throw broken ? invalidInput(broken) : notListed(path)
  if (!isItsFolder) requireKind(asset, target)
  // One frame stands for the folder of a sequence.
  const place = isSequence && !isItsFolder ? dirname(target) : target
  return { asset, place, link: await entryTurn(dir, () => relinkEntry(dir, path, place)) }
}

function requireKind({ path, kind }: Asset, target: string): void {
  const found = kindOf(target)
  if (found === kind || (found === "transcript" && kind === "lottie") || (found === "image" && kind === "sequence")) {
    return
  }
  const article = kind === "audio" || kind === "image" ? "an" : "a"
  throw invalidInput(
    `${path} is ${article} ${kind} file, and ${basename(target)} is not. Pick the ${kind} file it was.`,
  )
}

export async function lengthNote({ path, probed }: Asset, target: string): Promise<string | undefined> {
  const now = (await probe(target).catch(ifUnreadable(undefined)))?.duration
  const before = probed?.duration
  if (!now || !before || Math.abs(now - before) <= SAME_LENGTH_SECONDS) return undefined
  return `${basename(path)} is ${now.toFixed(1)} s long and the old file was ${before.toFixed(1)} s, so clips may now end early or show other frames.`
}

/** Which of the files that are away have one of their name in a folder. */
export async function foundIn(folder: string, away: readonly Asset[]): Promise<RelinkedFile["others"]> {
  const names = new Set(await readdir(folder).catch(ifUnreadable([])))
  return away
    .filter(({ source }) => names.has(basename(source)))
    .map(({ path, source }) => ({ path, target: join(folder, basename(source)) }))
}

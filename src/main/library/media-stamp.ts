// The stamp of all that a source shows: a folder of frames and a Lottie animation hold more files than the one that is
// named, and each of them can be rendered anew under its old name.

import type { Stats } from "node:fs"
import { readdir, readFile, realpath, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import pLimit from "p-limit"
import { readLottie } from "../../shared/media/lottie"
import { fileStamp } from "../../shared/media/stamp"
import { remember } from "../../shared/remember"
import { type FileVersion, fileVersion } from "../files/content/file-version"
import { sha1 } from "../files/content/sums"
import { ifMissing } from "../files/if-missing"
import { probe } from "../media/probe"
import { takeStamp } from "../media/take-stamp"
import { framesAmong } from "./numbered-frames"

export async function mediaStamp(path: string, known?: Stats): Promise<string> {
  const found = known ?? (await stat(path))
  if (found.isDirectory()) return stampOfAll(await framesIn(path))
  const own = await takeStamp(path, found)
  const beside = /\.json$/i.test(path) ? await filesBeside(path) : []
  return beside.length > 0 ? `${own}-${await stampOfAll(beside)}` : own
}

/** The frames of a sequence, in order. */
export async function framesIn(folder: string): Promise<string[]> {
  return framesAmong(await readdir(folder)).map((name) => join(folder, name))
}

/** Whoever else waits for a disk has a turn in between. */
const turn = pLimit(32)

export async function stampOfAll(
  paths: readonly string[],
  stampOf: (found: Stats) => string = fileStamp,
): Promise<string> {
  const stamps = await Promise.all(paths.map((path) => turn(() => stat(path).then(stampOf, ifMissing("gone")))))
  return sha1(stamps.map((stamp, i) => `${paths[i]} ${stamp}`).join("\n"))
}

/** The pictures and fonts that an animation loads. They lie beside the file itself, not beside a link to it. */
async function filesBeside(path: string): Promise<string[]> {
  if ((await probe(path)).type !== "lottie") return []
  const names = await namedIn(await fileVersion(path))
  const folder = dirname(await realpath(path))
  return names.map((name) => join(folder, name))
}

const namedIn = remember(async ({ path }: FileVersion) => {
  const { images, fonts } = readLottie(await readFile(path, "utf8"))
  return [...images, ...fonts].flatMap(({ path }) => path ?? [])
})

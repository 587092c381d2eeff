import type { Stats } from "node:fs"
import { open } from "node:fs/promises"
import pLimit from "p-limit"
import { fileStamp } from "../../shared/media/stamp"
import { remember } from "../../shared/remember"
import { type FileVersion, fileVersion } from "../files/content/file-version"
import { sha1 } from "../files/content/sums"

// Recorders write a track for each microphone, all as large and as old as one another, and copies keep both. So what is
// shown of a file, and kept of it from run to run, also goes by a glance into it. A saved version changes none of that.

const GLANCES = [0.25, 0.5, 0.75]
const GLANCE_BYTES = 4096

export async function takeStamp(path: string, found: Stats): Promise<string> {
  if (!found.isFile()) return fileStamp(found)
  const glance = await glanceInto(await fileVersion(path, found)).catch(() => "unread")
  const mtimeMs = ownDates.get(placeOf(path, found)) ?? found.mtimeMs
  return `${fileStamp({ size: found.size, mtimeMs })}-${glance}`
}

/** The dates of files in whose place a link to the same bytes was put, which are as old as another file. */
const ownDates = new Map<string, number>()

const placeOf = (path: string, { ino }: Stats) => `${ino} ${path}`

/** While a path leads to `twin`, which holds the same bytes as `file` there, it is as old as that: nothing was replaced. */
export function keepDate(path: string, file: Stats, twin: Stats): void {
  ownDates.set(placeOf(path, twin), file.mtimeMs)
}

/** Thousands are asked for at once, and no program may open that many. */
const turn = pLimit(16)

const glanceInto = remember((file: FileVersion) => turn(() => readGlance(file)), { most: 100_000 })

async function readGlance({ path, size }: FileVersion): Promise<string> {
  const file = await open(path)
  try {
    const places = GLANCES.map((part) => Math.floor(size * part))
    const buffer = Buffer.alloc(places.length * GLANCE_BYTES)
    for (const [i, position] of places.entries()) await file.read(buffer, i * GLANCE_BYTES, GLANCE_BYTES, position)
    return sha1(buffer).slice(0, 8)
  } finally {
    await file.close()
  }
}

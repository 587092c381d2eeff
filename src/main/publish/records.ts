import { stat } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import type { Platform } from "../../shared/publish/draft"
import { type PublishRecord, RECORDS_FILE } from "../../shared/publish/job"
import { isScheduled } from "../../shared/publish/schedule"
import { versionOf } from "../files/content/file-version"
import { jsonText, parseJsonStrict, requireObject } from "../files/content/json"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { ownFile, readOwn } from "../files/project/own-files"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/writing/write-file"
import type { VideoDates } from "./dates/video-dates"

// What a project published lies in its folder and travels with it.

type File = Record<string, unknown>

/** The records, oldest first. A file that can't be read fails: to decide something by it, it would count as empty. */
export const recordsOf = async (dir: string): Promise<PublishRecord[]> => recordsIn(await readRecordsFile(dir))

/** The same for people to look at. */
export const readRecords = (dir: string): Promise<PublishRecord[]> => recordsOf(dir).catch(ifUnreadable([]))

/** When the video of each scene is to go out. */
export const videoDatesOf = async (dir: string): Promise<VideoDates> => datesIn(await readRecordsFile(dir))

export interface Published {
  records: readonly PublishRecord[]
  dates: Readonly<VideoDates>
}

/** What went out of a project, and what is to. */
export async function publishedOf(dir: string): Promise<Published> {
  const file = await readRecordsFile(dir)
  return { records: recordsIn(file), dates: datesIn(file) }
}

/** By project folder, with the version of the file that it was read from. */
const listed = new Map<string, { version: string; published: Published }>()

/** The same for a list of projects, which costs one look at each file. */
export async function listedPublished(dir: string): Promise<Published> {
  const file = await stat(join(dir, RECORDS_FILE)).catch(ifMissing(undefined))
  if (!file) return { records: [], dates: {} }
  const version = versionOf(file)
  const known = listed.get(dir)
  if (known?.version === version) return known.published
  const published = await publishedOf(dir)
  listed.set(dir, { version, published })
  return published
}

function datesIn(file: File): VideoDates {
  // Projects from before videos had dates of their own know them by their records.
  const waiting = recordsIn(file).filter((record) => isScheduled(record) && record.sceneId !== undefined)
  const known = Object.fromEntries(waiting.map(({ sceneId, publishAt }) => [sceneId, publishAt]))
  const all = Object.entries({ ...Object(file.dates), ...known, ...Object(file.dates) })
  return Object.fromEntries(all.filter(([, at]) => !Number.isNaN(Date.parse(String(at))))) as VideoDates
}

/** Adds a record, or puts it in its earlier one's place. */
export const saveRecord = (dir: string, record: PublishRecord): Promise<void> =>
  change(dir, (file) => {
    const records = recordsIn(file)
    const place = records.findIndex(({ id }) => id === record.id)
    return { records: place < 0 ? [...records, record] : records.with(place, record) }
  })

export const saveVideoDates = (dir: string, dates: VideoDates): Promise<void> =>
  change(dir, (file) => ({ records: recordsIn(file), dates }))

function change(dir: string, next: (file: File) => File): Promise<void> {
  return serial(`published#${dir}`, async () => {
    const file = await readRecordsFile(dir)
    await writeFileAtomic(await ownFile(dir, RECORDS_FILE), jsonText({ version: 1, ...file, ...next(file) }))
  })
}

const recordsIn = ({ records }: File): PublishRecord[] =>
  (Array.isArray(records) ? records : []).filter(
    (record): record is PublishRecord =>
      isRecord(record) && ["id", "postId", "platform", "url"].every((name) => typeof record[name] === "string"),
  )

async function readRecordsFile(dir: string): Promise<File> {
  const path = join(dir, RECORDS_FILE)
  return requireObject(parseJsonStrict<unknown>((await readOwn(dir, RECORDS_FILE)) ?? "", path, {}), path)
}

/** The records of a cut that went out already. */
export function samePublished(
  records: readonly PublishRecord[],
  platform: Platform,
  file: string,
  size: number,
): PublishRecord[] {
  return records.filter(
    (record) =>
      record.platform === platform && record.file === file && record.size === size && record.status !== "deleted",
  )
}

import { isRecord } from "../../shared/is-record"
import type { Platform } from "../../shared/publish/draft"
import { type PublishRecord, RECORDS_FILE } from "../../shared/publish/job"
import { jsonText, parseJsonStrict, requireObject } from "../files/json"
import { ownFile, readOwn } from "../files/own-files"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/write-file"

// What a project published lies in its folder and travels with it.

/** The records, oldest first. A file that can't be read fails: to decide something by it, it would count as empty. */
export async function recordsOf(dir: string): Promise<PublishRecord[]> {
  const path = await ownFile(dir, RECORDS_FILE)
  const { records } = requireObject(parseJsonStrict<unknown>((await readOwn(dir, RECORDS_FILE)) ?? "", path, {}), path)
  return (Array.isArray(records) ? records : []).filter(
    (record): record is PublishRecord =>
      isRecord(record) && ["id", "postId", "platform", "url"].every((name) => typeof record[name] === "string"),
  )
}

/** The same for people to look at. */
export const readRecords = (dir: string): Promise<PublishRecord[]> => recordsOf(dir).catch(() => [])

/** Adds a record, or puts it in its earlier one's place. */
export function saveRecord(dir: string, record: PublishRecord): Promise<void> {
  return serial(`published#${dir}`, async () => {
    const records = await recordsOf(dir)
    const place = records.findIndex(({ id }) => id === record.id)
    if (place < 0) records.push(record)
    else records[place] = record
    await writeFileAtomic(await ownFile(dir, RECORDS_FILE), jsonText({ version: 1, records }))
  })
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

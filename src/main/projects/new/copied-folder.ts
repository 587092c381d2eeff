import { isRecord } from "../../../shared/is-record"
import { RECORDS_FILE } from "../../../shared/publish/job"
import { jsonText } from "../../files/content/json"
import { ownFile, readOwn } from "../../files/project/own-files"
import type { PackageJson } from "../../files/project/package-json"
import { writeFileAtomic } from "../../files/writing/write-file"
import { log } from "../../log/log"

// A copied folder brings along what the original has on a channel. Those videos and their dates stay the original's: a copy
// that moved or replaced one would take it from a project whose people know nothing of it.

/** Of a copy nothing is out or waits, whatever its package.json tells of the original's video. */
export function clearPublishedPlan({ plan }: PackageJson): void {
  if (!isRecord(plan) || (plan.stage !== "scheduled" && plan.stage !== "published")) return
  plan.stage = "ready"
  delete plan.publishAt
}

/** Has a copy know the original's videos as such. */
export async function leaveVideos(dir: string): Promise<void> {
  try {
    const text = await readOwn(dir, RECORDS_FILE)
    if (text === null) return
    const { dates: _, ...file } = JSON.parse(text)
    const records = file.records.map((record: object) => ({ ...record, isOfOriginal: true }))
    await writeFileAtomic(await ownFile(dir, RECORDS_FILE), jsonText({ ...file, records }))
  } catch (error) {
    // One that can't be read counts for nothing either.
    log("warn", `[projects] could not read what the original of ${dir} published: ${(error as Error).message}`)
  }
}

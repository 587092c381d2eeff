import { Failure } from "../../shared/failure"
import type { Plan, PlanPatch } from "../../shared/plan/plan"
import type { PublishRecord } from "../../shared/publish/job"
import { isScheduled, localIso, publishInstant, scheduleLabel, waitingVideo } from "../../shared/publish/schedule"
import { log } from "../log/log"
import { recordsOf } from "./records"
import type { YouTubeApi } from "./youtube/api"
import { bare, YouTubeError } from "./youtube/errors"

// What becomes of a video that waits for its time. Nobody polls: the platform is asked when the app starts and when the
// project is opened, and only once that time has passed.

export interface ScheduleUses {
  /** The channel that is connected now, and its account. */
  channel(): Promise<{ api: YouTubeApi; account: string }>
  dir(projectId: string): string
  plan(projectId: string): Promise<Plan | undefined>
  setPlan(projectId: string, patch: PlanPatch): Promise<unknown>
  /** The time of day at which a date alone goes out. */
  publishTime(projectId: string): Promise<string>
  /** Saves what became of a video. */
  record(projectId: string, record: PublishRecord): Promise<void>
  now?: () => number
}

/** For so long after its time, a video that is still private is only late. */
const LATE_MS = 6 * 3_600_000
const GONE = "YouTube no longer has this video."

const due = (records: readonly PublishRecord[], now: number) =>
  records.filter((record) => isScheduled(record) && Date.parse(record.publishAt ?? "") <= now)

/** A project that is marked scheduled, and has no video that waits, is ready again. */
export async function settleStage(
  { dir, plan, setPlan, now = Date.now }: Omit<ScheduleUses, "channel" | "publishTime" | "record">,
  projectId: string,
): Promise<boolean> {
  if ((await plan(projectId))?.stage !== "scheduled") return false
  const records = await recordsOf(dir(projectId))
  if (waitingVideo(records, now()) || due(records, now()).length > 0) return false
  await setPlan(projectId, { stage: "ready" })
  log("info", `[publish] ${projectId} has no video waiting on YouTube; marked ready`)
  return true
}

/** Learns what became of videos whose time has passed. Answers whether anything changed; it never fails. */
export async function refreshScheduled(uses: ScheduleUses, projectId: string): Promise<boolean> {
  const { dir, plan, setPlan, channel, now: clock = Date.now } = uses
  try {
    const now = clock()
    if ((await plan(projectId))?.stage !== "scheduled") return false
    const passed = due(await recordsOf(dir(projectId)), now)
    if (passed.length === 0) return false
    const { api, account } = await channel()
    let [isPublic, hasChanged] = [false, false]
    const save = async (record: PublishRecord) => {
      await uses.record(projectId, record)
      hasChanged = true
    }
    for (const record of passed) {
      const video = await api.video(record.postId)
      // Another channel is told that private videos don't exist. What is public, everybody sees.
      if (record.account.id !== account && video?.privacy !== "public") continue
      const at = Date.parse(video?.publishAt ?? "")
      if (!video) await save({ ...record, status: "deleted", note: GONE })
      else if (video.privacy === "public") {
        isPublic = true
        await save({ ...record, privacy: "public" })
      } else if (video.privacy === "private" && at > now) {
        const publishAt = localIso(at)
        await save({ ...record, publishAt })
        await setPlan(projectId, { publishAt })
      } else if (video.privacy !== "private" || !(now - at < LATE_MS)) {
        const { publishAt: _, ...rest } = record
        const note = `It is no longer scheduled on YouTube and stays ${video.privacy ?? "private"}. Change it in YouTube Studio, or publish again.`
        await save({ ...rest, privacy: video.privacy, note })
      }
    }
    if (isPublic) {
      await setPlan(projectId, { stage: "published" })
      log("info", `[publish] the scheduled video of ${projectId} is public; marked published`)
    } else if (hasChanged) await settleStage({ ...uses, now: () => now }, projectId)
    return hasChanged
  } catch (error) {
    log("info", `[publish] could not check the scheduled video of ${projectId}: ${(error as Error).message}`)
    return false
  }
}

/** Moves the time of a video that waits to the project's date, without uploading it again. */
export async function reschedule(uses: ScheduleUses, projectId: string, postId: string): Promise<PublishRecord> {
  const { dir, plan, setPlan, publishTime, channel, now = Date.now } = uses
  const record = (await recordsOf(dir(projectId))).find((one) => one.platform === "youtube" && one.postId === postId)
  if (!record || !waitingVideo([record], now())) {
    throw new Failure(
      "conflict",
      "That video is no longer waiting for its time on YouTube, so there is nothing to move. Publish the project instead.",
    )
  }
  const planned = (await plan(projectId))?.publishAt
  const at = publishInstant(planned, await publishTime(projectId))
  if (at === undefined) throw new Failure("invalid-input", "The project has no publish date. Pick one first.")
  if (at <= now() + 60_000) {
    throw new Failure("invalid-input", `${scheduleLabel(at)} has passed. Pick a later time.`)
  }
  const { api, account } = await channel()
  if (record.account.id !== account) throw otherChannel(record.account.name)
  const video = await api.video(postId)
  if (!video) {
    await uses.record(projectId, { ...record, status: "deleted", note: GONE })
    throw new Failure(
      "not-found",
      "YouTube no longer has this video: it was deleted in YouTube Studio. Publish the project again.",
    )
  }
  if (video.privacy === "public") {
    await uses.record(projectId, { ...record, privacy: "public" })
    throw new Failure("conflict", "The video is already public on YouTube, so its time can no longer move.")
  }
  const publishAt = localIso(at)
  await api.reschedule(postId, publishAt).catch((error) => {
    if (error instanceof YouTubeError) throw error
    throw new Failure("failed", `YouTube did not move the time: ${bare(error)}. Try again.`)
  })
  const moved = { ...record, publishAt }
  await uses.record(projectId, moved)
  // Whoever chose another date meanwhile has that one moved to next.
  const isSame = (await plan(projectId))?.publishAt === planned
  await setPlan(projectId, { stage: "scheduled", ...(isSame && { publishAt }) })
  log("info", `[publish] youtube video ${postId} rescheduled to ${publishAt}`)
  return moved
}

/** A video belongs to the channel that it went to. */
export const otherChannel = (name: string) =>
  new YouTubeError(
    `This belongs to the YouTube channel "${name}", and another one is connected. Connect "${name}" in Settings > Connected Accounts, then retry.`,
    { fatal: true, reason: "other_channel", help: "youtube" },
  )

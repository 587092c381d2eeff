import { Failure } from "../../../shared/failure"
import type { PublishRecord } from "../../../shared/publish/job"
import {
  heldVideo,
  heldVideos,
  isScheduled,
  localIso,
  publishInstant,
  scheduleLabel,
} from "../../../shared/publish/schedule"
import { within } from "../../../shared/within"
import { log } from "../../log/log"
import { publishedOf, recordsOf } from "../records"
import type { VideoState, YouTubeApi } from "../youtube/api"
import { bare, YouTubeError } from "../youtube/errors"
import { isWaiting } from "../youtube/own-video"
import { type DateUses, followVideo, sayDate, videoPlan } from "./dates"
import { firstOf } from "./video-dates"

// What becomes of a video that waits for its time. Nobody polls: the platform is asked when the app starts, when the
// project is opened and before another video takes its place. What it answers counts, and never this computer's clock.

export interface ScheduleUses extends DateUses {
  /** The channel that is connected now, and its account. */
  channel(): Promise<{ api: YouTubeApi; account: string }>
  /** Saves what became of a video. */
  record(projectId: string, record: PublishRecord): Promise<void>
  now?: () => number
}

/** Somebody waits for the answer. */
const PATIENCE_MS = 5000
const GONE = "YouTube no longer has this video."

/** A project that is marked scheduled, and has no video that waits, is ready again. */
export async function settleStage(
  { dir, plan, setPlan }: Pick<DateUses, "dir" | "plan" | "setPlan">,
  projectId: string,
): Promise<boolean> {
  if ((await plan(projectId))?.stage !== "scheduled") return false
  if (heldVideo(await recordsOf(dir(projectId)))) return false
  await setPlan(projectId, { stage: "ready" })
  log("info", `[publish] ${projectId} has no video waiting on YouTube; marked ready`)
  return true
}

/** Learns what became of videos whose time has passed. Answers whether anything changed; it never fails. */
export async function refreshScheduled(uses: ScheduleUses, projectId: string): Promise<boolean> {
  const { now = Date.now } = uses
  return refresh(uses, projectId, ({ publishAt = "" }) => Date.parse(publishAt) <= now())
}

/** The videos of a scene that the platform holds back until their time, as it says now; as it said last if it can't be asked. */
export async function askForHeldVideos(uses: ScheduleUses, projectId: string, scene: string): Promise<PublishRecord[]> {
  const held = async () => heldVideos(await recordsOf(uses.dir(projectId)), scene)
  const known = new Set((await held()).map(({ id }) => id))
  if (known.size > 0) {
    const asking = refresh(uses, projectId, ({ id }) => known.has(id))
    await within(PATIENCE_MS, asking)
  }
  return held()
}

async function refresh(
  uses: ScheduleUses,
  projectId: string,
  isAskedAbout: (record: PublishRecord) => boolean,
): Promise<boolean> {
  try {
    const records = await recordsOf(uses.dir(projectId))
    const asked = records.filter((record) => isScheduled(record) && record.publishAt && isAskedAbout(record))
    if (asked.length === 0) return false
    const { api, account } = await uses.channel()
    let hasChanged = false
    for (const record of asked) if (await follow(uses, projectId, record, api, account)) hasChanged = true
    if (hasChanged) await settleStage(uses, projectId)
    return hasChanged
  } catch (error) {
    log("info", `[publish] could not check the scheduled video of ${projectId}: ${(error as Error).message}`)
    return false
  }
}

/** Notes what a video has become; tells whether that is news. */
async function follow(
  uses: ScheduleUses,
  projectId: string,
  record: PublishRecord,
  api: YouTubeApi,
  account: string,
): Promise<boolean> {
  const { postId, sceneId, publishAt: known = "" } = record
  const video = await api.video(postId)
  // Another channel is told that private videos don't exist. What is public, everybody sees.
  if (record.account.id !== account && video?.privacy !== "public") return false
  if (!video) {
    await uses.record(projectId, { ...record, status: "deleted", note: GONE })
    await followVideo(uses, projectId, sceneId, "gone")
  } else if (video.privacy === "public") {
    await uses.record(projectId, { ...record, privacy: "public" })
    await followVideo(uses, projectId, sceneId, { isOutSince: known })
    log("info", `[publish] the scheduled video ${postId} of ${projectId} is public`)
  } else if (isWaiting(video)) {
    // One whose time has passed here goes public in a moment, or this computer's clock is ahead.
    const publishAt = localIso(Date.parse(video.publishAt!))
    if (Date.parse(publishAt) === Date.parse(known)) return false
    await uses.record(projectId, { ...record, publishAt })
    await followVideo(uses, projectId, sceneId, { waits: publishAt })
  } else {
    const { publishAt: _, ...rest } = record
    const note = `It is no longer scheduled on YouTube and stays ${video.privacy ?? "private"}. Change it in YouTube Studio, or publish again.`
    await uses.record(projectId, { ...rest, privacy: video.privacy, note })
    await followVideo(uses, projectId, sceneId, "gone")
  }
  return true
}

/**
 * The person moves a project to another day, or one of its videos: what waits on YouTube for that date moves first of all.
 * Where YouTube refuses, all stays at the date that it has. Gives the videos that moved.
 */
export async function moveDate(
  uses: ScheduleUses,
  projectId: string,
  publishAt: string | null,
  scene?: string,
): Promise<PublishRecord[]> {
  // Before anything moves: what can't be read may wait on YouTube for the old date.
  const { records, dates } = await publishedOf(uses.dir(projectId))
  const isOut = scene === undefined && (await uses.plan(projectId))?.stage === "published"
  // The project's date is that of its first video; the others have their own.
  const own = scene ?? firstOf(dates)
  const held = isOut ? [] : heldVideos(records, own)
  if (publishAt === null && held[0]) throw stillGoesPublic(held[0], "To stop that, delete it in YouTube Studio.")

  const say = async (at: string | null) => {
    if (scene === undefined) await uses.setPlan(projectId, { publishAt: at })
    else if (at) await sayDate(uses, projectId, scene, at)
    else await followVideo(uses, projectId, scene, "gone")
  }
  await say(publishAt)
  const moved: PublishRecord[] = []
  for (const video of held) {
    const { plan, publishTime } = await videoPlan(uses, projectId, video.sceneId)
    if (publishInstant(plan.publishAt, publishTime) === Date.parse(video.publishAt!)) continue
    try {
      moved.push(await reschedule(uses, projectId, video.postId))
    } catch (error) {
      const stays = heldVideo(await recordsOf(uses.dir(projectId)), own)
      // The project has heard meanwhile what became of the video.
      if (!stays) throw error
      await say(stays.publishAt!)
      throw stillGoesPublic(stays, (error as Error).message)
    }
  }
  return moved
}

function stillGoesPublic({ title, publishAt = "" }: PublishRecord, why: string): Failure {
  return new Failure(
    "conflict",
    `"${title}" still goes public on YouTube on ${scheduleLabel(Date.parse(publishAt))}. ${why}`,
  )
}

/** Moves the time of a video that waits to the date that is said for it, without uploading it again. */
export async function reschedule(uses: ScheduleUses, projectId: string, postId: string): Promise<PublishRecord> {
  const { dir, channel, now = Date.now } = uses
  const record = (await recordsOf(dir(projectId))).find((one) => one.platform === "youtube" && one.postId === postId)
  if (!record || !heldVideo([record])) {
    throw new Failure(
      "conflict",
      "That video is no longer waiting for its time on YouTube, so there is nothing to move. Publish the project instead.",
    )
  }
  const { sceneId } = record
  const { plan, publishTime } = await videoPlan(uses, projectId, sceneId)
  const at = publishInstant(plan.publishAt, publishTime)
  if (at === undefined) throw new Failure("invalid-input", "The project has no publish date. Pick one first.")
  if (at <= now() + 60_000) {
    throw new Failure("invalid-input", `${scheduleLabel(at)} has passed. Pick a later time.`)
  }
  const { api, account } = await channel()
  if (record.account.id !== account) throw otherChannel(record.account.name)
  const video = await api.video(postId)
  if (!video || !isWaiting(video)) {
    // The project hears at once what became of it.
    await refresh(uses, projectId, ({ id }) => id === record.id)
    throw whyItStays(video)
  }
  const publishAt = localIso(at)
  await api.change(postId, {}, { publishAt: new Date(at).toISOString() }).catch((error) => {
    if (error instanceof YouTubeError) throw error
    throw new Failure("failed", `YouTube did not move the time: ${bare(error)}. Try again.`)
  })
  const moved = { ...record, publishAt }
  await uses.record(projectId, moved)
  await followVideo(uses, projectId, sceneId, { waits: publishAt, said: publishAt })
  log("info", `[publish] youtube video ${postId} rescheduled to ${publishAt}`)
  return moved
}

function whyItStays(video: VideoState | undefined): Failure {
  if (!video) {
    const gone = "YouTube no longer has this video: it was deleted in YouTube Studio. Publish the project again."
    return new Failure("not-found", gone)
  }
  if (video.privacy === "public") {
    return new Failure("conflict", "The video is already public on YouTube, so its time can no longer move.")
  }
  const now = `The video is no longer scheduled on YouTube and stays ${video.privacy ?? "private"}`
  return new Failure("conflict", `${now}, so its time did not move. Change it in YouTube Studio, or publish again.`)
}

/** A video belongs to the channel that it went to. */
export const otherChannel = (name: string) =>
  new YouTubeError(
    `This belongs to the YouTube channel "${name}", and another one is connected. Connect "${name}" in Settings > Connected Accounts, then retry.`,
    { fatal: true, reason: "other_channel", help: "youtube" },
  )

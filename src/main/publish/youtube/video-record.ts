/*
 * Builds the project's record of a published video from the job and what is known of the video,
 * leaving out optional fields that have no value.
 */
import type { PublishRecord } from "../../../shared/publish/job"
import { type OwnVideo, type PublishJob, titleOf } from "../queue/job"

/** What the project notes of a job's video. */
export function recordOf(
  job: PublishJob,
  { postId, url, size, privacy, keptPublishAt }: OwnVideo,
  status: PublishRecord["status"],
  now: number,
  note?: string,
): PublishRecord {
  const { account, draft, file, sceneId } = job
  const isScheduled = draft.visibility === "scheduled"
  // Undefined means YouTube's answer isn't known yet, so the draft's time holds; null means it
  // keeps none, and the field is left out.
  const publishAt = isScheduled ? (keptPublishAt === undefined ? draft.publishAt : keptPublishAt) : undefined
  return {
    ...{ id: `youtube:${postId}`, platform: "youtube", account, postId, url, title: titleOf(job), file, size },
    ...(sceneId && { sceneId }),
    visibility: draft.visibility,
    ...(privacy && { privacy }),
    ...(publishAt && { publishAt }),
    ...(draft.playlistId && { playlistId: draft.playlistId }),
    publishedAt: new Date(now).toISOString(),
    status,
    ...(note && { note }),
  }
}

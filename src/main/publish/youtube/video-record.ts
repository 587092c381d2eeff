import type { PublishRecord } from "../../../shared/publish/job"
import type { PublishJob } from "../queue"

/** What the project notes of a job's video. */
export function recordOf(job: PublishJob, status: PublishRecord["status"], now: number, note?: string): PublishRecord {
  const { account, draft, keptPublishAt, privacy, sceneId } = job
  const isScheduled = draft.visibility === "scheduled"
  const publishAt = isScheduled ? (keptPublishAt === undefined ? draft.publishAt : keptPublishAt) : undefined
  return {
    id: `youtube:${job.postId}`,
    platform: "youtube",
    account,
    postId: job.postId!,
    url: job.url!,
    title: job.title,
    file: job.file,
    size: job.size ?? 0,
    ...(sceneId && { sceneId }),
    visibility: draft.visibility,
    ...(privacy && { privacy }),
    ...(publishAt && { publishAt }),
    ...(draft.playlistId && { playlistId: draft.playlistId }),
    publishedAt: new Date(job.endedAt ?? now).toISOString(),
    status,
    ...(note && { note }),
  }
}

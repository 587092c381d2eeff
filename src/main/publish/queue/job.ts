import { isDeepStrictEqual } from "node:util"
import { type Platform, type YouTubeDraft, youtubeVideoResource } from "../../../shared/publish/draft"
import type { PublishJobView, PublishRecord } from "../../../shared/publish/job"

/**
 * A film on its way to a channel. It is in one state at a time, and each names what it has: that carries it on after a
 * restart, and windows see a part of it.
 */
export interface PublishJob {
  readonly id: string
  readonly platform: Platform
  readonly projectId: string
  readonly sceneId?: string
  /** Its project's folder, for when the project isn't on the list any more. */
  readonly dir?: string
  readonly account: { id: string; name: string }
  readonly startedAt: number
  /** The waiting videos whose place it takes. */
  readonly replaces: readonly PublishRecord[]
  /** It began with an export: what it sends is the scene, and not a file that the person chose. */
  film?: { allowOffline?: boolean }
  file: string
  draft: YouTubeDraft
  notes: string[]
  /**
   * Titles of uploads that were asked for, as long as no answer names their video. The channel may list it all the same,
   * empty: nobody can tell it from what a person uploads, so the app leaves it alone and says so.
   */
  unnamed: string[]
  /** What a canceled try left there, which goes before the next one begins. */
  left?: { session: Session } | { video: OwnVideo }
  now: JobState
}

/** What a job has while it is under way. */
export type Underway = (
  | { state: "exporting"; exportJobId: string }
  /** `chosen` tells the file that the person pressed Publish for. */
  | { state: "queued" | "uploading"; chosen?: string; session?: Session }
  | { state: "finishing" | "processing"; video: OwnVideo }
) & { progress?: number; status?: string }

export type JobState =
  | Underway
  | { state: "canceling"; from: Underway }
  | { state: "done"; video: OwnVideo; endedAt: number }
  | { state: "failed"; from: Underway; error: string; help?: string; lost?: Lost; endedAt: number }
  | { state: "canceled"; endedAt: number }

/** Its video is gone, or the platform can't play it: a second try makes another one. */
export type Lost = "gone" | "unplayable"

/** An upload that is open. */
export interface Session extends SessionAddress {
  /** What the platform was told of its video as it was opened. */
  details: YouTubeDraft
  /** The file that it was opened for. */
  stamp: string
  size: number
  sent: number
}

/** Whoever has it can write there. It rests sealed, and stays so while the system's keyring is locked. */
export interface SessionAddress {
  address: string
  isSealed?: boolean
}

/** A video that the app made: its id came with the answer to its own upload, and from nowhere else. */
export interface OwnVideo {
  postId: string
  url: string
  size: number
  /** What the app last told the platform of it. */
  details: YouTubeDraft
  privacy?: string
  /** The time to go public that the platform kept; null when it dropped it, nothing until it was asked. */
  keptPublishAt?: string | null
  /** What is done of what follows the upload. */
  steps: string[]
}

export const titleOf = ({ draft }: Pick<PublishJob, "draft">): string => draft.title.trim()

export const isOver = ({ now }: PublishJob): boolean =>
  now.state === "done" || now.state === "failed" || now.state === "canceled"

/** What it has, whether it goes on or not. */
export function partsOf({ now }: Pick<PublishJob, "now">): Parts {
  if (now.state === "canceled") return {}
  return "from" in now ? now.from : now
}

export interface Parts {
  exportJobId?: string
  chosen?: string
  session?: Session
  video?: OwnVideo
}

/** With another draft, some of what follows an upload is to be done again. */
export function withStepsToDo(video: OwnVideo, draft: YouTubeDraft): OwnVideo {
  const { details } = video
  const isDone = (step: string) => {
    if (step === "thumbnail") return draft.thumbnail === details.thumbnail
    if (step === "playlist") return draft.playlistId === details.playlistId
    return step !== "details"
  }
  return { ...video, steps: video.steps.filter(isDone) }
}

const LONGEST_UPLOAD_MS = 86_400_000

/** What a second try has of a failed or canceled one. `source` is the film as it is by now. */
export function nextTry(
  job: PublishJob,
  draft: YouTubeDraft,
  source?: { exportJobId?: string; stamp?: string },
  at = Date.now(),
): Underway {
  const { now } = job
  const { exportJobId, session, video } = now.state === "failed" && !now.lost && !job.left ? partsOf(job) : {}
  if (video) return { state: "finishing", video: withStepsToDo(video, draft) }
  // An export that never ended left no new file: an older cut may lie at its place.
  const awaited = source ? source.exportJobId : exportJobId
  if (awaited) return { state: "exporting", exportJobId: awaited }
  const goesOn = session && (isSameVideo(session.details, draft) || isUnseen(session.details, at))
  return { state: "queued", chosen: source?.stamp, ...(goesOn && { session }) }
}

export const isSameVideo = (one: YouTubeDraft, other: YouTubeDraft) =>
  isDeepStrictEqual(youtubeVideoResource(one), youtubeVideoResource(other))

/**
 * A session makes its video with the details that it was opened with. They change once it is there, unless somebody could
 * see it before: who wanted it public then may not now.
 */
function isUnseen({ visibility, publishAt = "" }: YouTubeDraft, now: number): boolean {
  return visibility === "private" || (visibility === "scheduled" && Date.parse(publishAt) > now + LONGEST_UPLOAD_MS)
}

/** A job as windows see it: no address to write to, and nothing that only carries it on. */
export function viewOf(job: PublishJob): PublishJobView {
  const { id, platform, projectId, sceneId, file, draft, account, startedAt, notes, replaces, now } = job
  const at = "from" in now ? now.from : now
  const { progress = 0, status } = at as Underway
  const { session, video, exportJobId } = partsOf(job)
  return {
    ...{ id, platform, projectId, sceneId, file, exportJobId, title: titleOf(job), draft, account },
    ...{ state: now.state === "canceling" ? at.state : now.state, progress: now.state === "done" ? 1 : progress },
    ...(session && { sent: session.sent, size: session.size }),
    ...(video && { sent: video.size, size: video.size, postId: video.postId, url: video.url, privacy: video.privacy }),
    ...(video?.keptPublishAt !== undefined && { keptPublishAt: video.keptPublishAt }),
    ...{ startedAt, endedAt: "endedAt" in now ? now.endedAt : undefined },
    ...(now.state === "failed" ? { error: now.error, help: now.help } : { status }),
    ...(now.state === "canceling" && { cancelling: true, status: "Cancelling…" }),
    ...{ notes, replaces: [...replaces] },
  }
}

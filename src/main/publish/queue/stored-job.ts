import { isRecord } from "../../../shared/is-record"
import { fileStamp } from "../../../shared/media/stamp"
import type { YouTubeDraft } from "../../../shared/publish/draft"
import type { PublishJobView, PublishRecord } from "../../../shared/publish/job"
import {
  type JobState,
  type Lost,
  type Parts,
  type PublishJob,
  partsOf,
  type SessionAddress,
  titleOf,
  type Underway,
  viewOf,
} from "./job"

// On disk a job is one flat record, as it always was: each earlier version's queue can be read.

interface StoredJob extends Omit<PublishJobView, "replaces">, Pick<PublishJob, "dir" | "film"> {
  /** The address of the upload that is open, which rests sealed. */
  session?: string
  sealed?: boolean
  stamp?: string | { size: number; mtimeMs: number }
  steps?: string[]
  details?: YouTubeDraft
  unnamed?: string[]
  /** The first versions had one video there. */
  replaces?: PublishRecord | PublishRecord[]
  isLeft?: boolean
  isLost?: Lost
  /** Earlier versions looked on the channel for what such a job had left. */
  isDismissed?: boolean
  /** Earlier versions kept when each upload was asked for, to find its video by the title. */
  openings?: number[]
}

/** `seal` hides an upload's address; nothing where this computer can't. */
export function storedJob(job: PublishJob, seal: (address: SessionAddress) => string | undefined): StoredJob {
  const { dir, film, unnamed, left, now } = job
  const { session, video, chosen }: Parts = left ?? partsOf(job)
  const sealed = session && seal(session)
  return {
    ...viewOf(job),
    ...{ dir, film, unnamed, stamp: session?.stamp ?? chosen },
    ...(session && { size: session.size, sent: session.sent, details: session.details }),
    ...(sealed && { session: sealed, sealed: true }),
    ...video,
    ...(left && { isLeft: true }),
    ...(now.state === "failed" && { isLost: now.lost }),
  }
}

type Open = (address: SessionAddress) => SessionAddress | undefined

/** Nothing for what is no job. `open` unseals an address; nothing for one that is of no use any more. */
export function revivedJob(element: Record<string, unknown>, open: Open): PublishJob | undefined {
  const { id, file, draft, account } = element
  if (typeof id !== "string" || typeof file !== "string" || !isRecord(draft) || !isRecord(account)) return undefined
  const stored = element as unknown as StoredJob
  if (stored.isDismissed) return undefined
  const parts = storedParts(stored, open)
  const now = storedState(stored, stored.isLeft ? { exportJobId: parts.exportJobId } : parts)
  if (!now) return undefined
  const { platform, projectId, sceneId, dir, film, startedAt, notes, unnamed = [], openings = [] } = stored
  const { session, video } = parts
  const title = titleOf(stored)
  return {
    ...{ id, platform, projectId, sceneId, dir, film, file, startedAt, now },
    ...{ draft: stored.draft, account: stored.account, replaces: [stored.replaces ?? []].flat() },
    notes: Array.isArray(notes) ? notes : [],
    unnamed: [...unnamed, ...openings.slice(video ? 1 : 0).map(() => title)],
    ...(stored.isLeft && (video || session) && { left: video ? { video } : { session: session! } }),
  }
}

function storedParts(stored: StoredJob, open: Open): Parts {
  const { draft, size = 0, sent = 0, postId, url = "", privacy, keptPublishAt, details = draft, steps = [] } = stored
  const stamp = typeof stored.stamp === "object" ? fileStamp(stored.stamp) : stored.stamp
  const address = stored.session && open({ address: stored.session, isSealed: stored.sealed === true })
  return {
    exportJobId: stored.exportJobId,
    chosen: stamp,
    ...(address && stamp && { session: { ...address, details, stamp, size, sent } }),
    ...(postId && { video: { postId, url, size, details, privacy, keptPublishAt, steps } }),
  }
}

function storedState(stored: StoredJob, { exportJobId, chosen, session, video }: Parts): JobState | undefined {
  const {
    state,
    progress,
    status,
    startedAt,
    endedAt = startedAt,
    error = "Failed.",
    help,
    isLost,
    cancelling,
  } = stored
  if (state === "canceled") return { state, endedAt }
  if (state === "done") return video && { state, video, endedAt }
  const at = (): Underway => {
    if (video) return { state: state === "processing" ? state : "finishing", video, progress, status }
    if (exportJobId) return { state: "exporting", exportJobId }
    return { state: state === "uploading" ? state : "queued", chosen, session, progress, status }
  }
  if (state === "failed") return { state, from: at(), error, help, lost: isLost, endedAt }
  return cancelling ? { state: "canceling", from: at() } : at()
}

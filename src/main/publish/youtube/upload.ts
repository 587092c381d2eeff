import { stat } from "node:fs/promises"
import { youtubeVideoResource } from "../../../shared/publish/draft"
import { log } from "../../log/log"
import type { PublishJob, RunContext } from "../queue"
import { videoType, watchUrl, type YouTubeApi } from "./api"
import { type Looks, noteVideo } from "./empty-videos"
import { YouTubeError } from "./errors"
import { insist, isFinal, type RetryPolicy, UploadError, type Waits } from "./patience"
import { sendResumable, videoOfSession } from "./resumable"

// Brings a job's file to the channel, once: what is about to happen is on disk before it does, so that an app that ends at
// any moment knows at its next start which session to go on with, and which videos are its own.

const PROGRESS_MS = 250

export interface UploadUses extends Looks {
  fetch: typeof fetch
  retry?: RetryPolicy
  chunkBytes?: number
}

export async function upload(job: PublishJob, context: RunContext, api: YouTubeApi, uses: UploadUses): Promise<void> {
  const { file } = job
  const { size, mtimeMs } = await stat(file)
  if (job.session && (job.stamp?.size !== size || job.stamp.mtimeMs !== mtimeMs)) {
    const note = "The file changed since its upload began, so it is uploading again from the start."
    context.update({ notes: [...new Set([...job.notes, note])], session: undefined, sent: 0 })
  }
  context.update({ size, state: "uploading", status: undefined, progress: job.sent ? job.sent / size : 0 })
  const waits = { retry: uses.retry, signal: context.signal, onRetry: tellRetry(context) }
  const isResumed = job.session !== undefined
  if (!isResumed) {
    const session = await insist(waits, () => openSession(job, context, api, size, uses.now()))
    context.update({ session, stamp: { size, mtimeMs }, sent: 0, status: undefined })
    await context.kept()
  }

  const sent = new AbortController()
  const until = AbortSignal.any([context.signal, sent.signal])
  if (!isResumed || !job.pending?.length) void noteVideo(job, context, api, uses, until)
  const answer = await send(job, context, api, uses, waits, isResumed).finally(() => sent.abort())
  const { id, status } = answer as { id?: string; status?: { privacyStatus?: string } }
  if (!id) {
    throw new YouTubeError("YouTube took the file but did not say which video it made. Look for it in YouTube Studio.")
  }
  context.update({
    ...{ postId: id, url: watchUrl(id), privacy: status?.privacyStatus, session: undefined },
    ...{ sent: size, progress: 1, state: "finishing", steps: [] },
  })
  await context.kept()
}

/** The question may arrive though its answer doesn't, so it counts as soon as it is asked. */
async function openSession(
  job: PublishJob,
  context: RunContext,
  api: YouTubeApi,
  size: number,
  now: number,
): Promise<string> {
  const before = job.openings
  context.update({ openings: [...(before ?? []), now] })
  await context.kept()
  try {
    return await api.createUpload(youtubeVideoResource(job.draft), size, videoType(job.file))
  } catch (error) {
    if (isFinal(error)) context.update({ openings: before })
    throw error
  }
}

async function send(
  job: PublishJob,
  context: RunContext,
  api: YouTubeApi,
  { fetch, chunkBytes }: UploadUses,
  waits: Waits,
  isResumed: boolean,
): Promise<object> {
  const { file } = job
  const [session, size, type] = [job.session!, job.size!, videoType(file)]
  let [isFirst, toldAt] = [isResumed, 0]
  try {
    return await sendResumable({
      ...{ ...waits, fetch, session, file, size, type, chunkBytes, token: (force) => api.token(force) },
      async isSame() {
        const now = await stat(file)
        return now.size === size && now.mtimeMs === job.stamp?.mtimeMs
      },
      onProgress(sent) {
        if (isFirst) log("info", `[publish] youtube upload of ${file} carries on from ${sent} of ${size} bytes`)
        isFirst = false
        if (sent < size && Date.now() - toldAt < PROGRESS_MS) return
        toldAt = Date.now()
        context.update({ sent, progress: sent / size, status: undefined })
      },
    })
  } catch (error) {
    if (!(error instanceof UploadError && error.kind === "expired")) throw error
    const arrived = await arrivedVideo(job, api)
    if (arrived) return arrived
    context.update({ session: undefined, sent: 0 })
    throw error
  }
}

/** A session that is long gone may have taken the whole file before the app heard of it. */
async function arrivedVideo({ pending = [] }: PublishJob, api: YouTubeApi): Promise<object | undefined> {
  for (const id of pending) {
    const video = await api.video(id)
    if (video?.uploadStatus === "processed") return { id, status: { privacyStatus: video.privacy } }
  }
  return undefined
}

/** Ends a canceled job's session. Its last byte may have arrived just then: the job's video is that one. */
export async function endUpload(job: PublishJob, api: YouTubeApi, { fetch }: UploadUses): Promise<void> {
  const { session, size = 0 } = job
  if (!session || job.postId) return
  const id = await videoOfSession({ fetch, session, size, token: (force) => api.token(force) })
  if (id) Object.assign(job, { postId: id, url: watchUrl(id) })
  else if (!(await api.cancelUpload(session))) throw new Error("YouTube did not end the upload")
  // What it made stays empty now, for whoever looks for such videos.
  else delete job.session
}

/** Has people read what is being waited for. */
export const tellRetry = (context: RunContext) => (reason: string, waitMs: number) => {
  const seconds = Math.max(1, Math.round(waitMs / 1000))
  const why = reason.charAt(0).toUpperCase() + reason.slice(1)
  context.update({ status: `${why}; trying again in ${seconds} s.` })
}

import { youtubeVideoResource } from "../../../shared/publish/draft"
import { log } from "../../log/log"
import { type OwnVideo, type PublishJob, partsOf, type Session, titleOf, type Underway } from "../queue/job"
import type { RunContext } from "../queue/queue"
import { videoType, watchUrl, type YouTubeApi } from "./api"
import type { ChosenFilm } from "./chosen-film"
import { madeNothing, YouTubeError } from "./errors"
import { insist, type RetryPolicy, UploadError } from "./patience"
import { sendResumable, videoOfSession } from "./resumable"

// Brings a job's film to the channel, once: what is about to happen is on disk before it does, so that an app that ends at
// any moment knows at its next start which session to go on with.

const PROGRESS_MS = 250

export interface UploadUses {
  fetch: typeof fetch
  retry?: RetryPolicy
  chunkBytes?: number
}

export async function upload(
  job: PublishJob,
  film: ChosenFilm,
  context: RunContext,
  api: YouTubeApi,
  { fetch, retry, chunkBytes }: UploadUses,
): Promise<OwnVideo> {
  const { size, stamp } = film
  const waits = { retry, signal: context.signal, onRetry: tellRetry(job, context) }
  const show = (session?: Session) =>
    context.go({ state: "uploading", chosen: stamp, session, progress: session ? session.sent / size : 0 })

  const known = partsOf(job).session
  const isResumed = known?.stamp === stamp
  if (known && !isResumed) {
    context.note("The file changed since its upload began, so it is uploading again from the start.")
  }
  show(isResumed ? known : undefined)
  const address = isResumed ? known.address : await insist(waits, () => openSession(job, context, api, size))
  const session = isResumed ? known : { address, details: job.draft, stamp, size, sent: 0 }
  show(session)
  await context.kept()

  let [isFirst, toldAt] = [isResumed, 0]
  const answer = await sendResumable({
    ...{ ...waits, fetch, chunkBytes, session: address, film, type: videoType(job.file) },
    token: (force) => api.token(force),
    onProgress(sent) {
      if (isFirst) log("info", `[publish] youtube upload of ${job.file} carries on from ${sent} of ${size} bytes`)
      isFirst = false
      if (sent < size && Date.now() - toldAt < PROGRESS_MS) return
      toldAt = Date.now()
      show({ ...session, sent })
    },
  }).catch((error) => {
    // What it took, if anything, nobody can tell any more.
    if (error instanceof UploadError && error.kind === "expired") show()
    throw error
  })
  const video = videoIn(answer, session)
  if (!video) {
    throw new YouTubeError("YouTube took the file but did not say which video it made. Look for it in YouTube Studio.")
  }
  forget(job)
  context.go({ state: "finishing", video, progress: 1 })
  await context.kept()
  return video
}

/** The question may arrive though its answer doesn't, so its video counts as soon as it is asked for. */
async function openSession(job: PublishJob, context: RunContext, api: YouTubeApi, size: number): Promise<string> {
  job.unnamed = [...job.unnamed, titleOf(job)]
  await context.kept()
  try {
    return await api.createUpload(youtubeVideoResource(job.draft), size, videoType(job.file))
  } catch (error) {
    if (madeNothing(error)) forget(job)
    throw error
  }
}

/** The last upload that was asked for has its video by name, or made none. */
function forget(job: PublishJob): void {
  job.unnamed = job.unnamed.slice(0, -1)
}

/** The video that a session names in its last answer: from here on the app knows it for its own. */
function videoIn(answer: object, { size, details }: Session): OwnVideo | undefined {
  const { id, status } = answer as { id?: unknown; status?: { privacyStatus?: string } }
  if (typeof id !== "string" || !id) return undefined
  return { postId: id, url: watchUrl(id), size, details, privacy: status?.privacyStatus, steps: [] }
}

/** Ends a canceled job's session. Its last byte may have arrived just then: that video is given. */
export async function endUpload(
  job: PublishJob,
  upload: Session,
  api: YouTubeApi,
  { fetch }: UploadUses,
): Promise<OwnVideo | undefined> {
  const { address, size } = upload
  const answer = await videoOfSession({ fetch, session: address, size, token: (force) => api.token(force) })
  const video = answer && videoIn(answer, upload)
  if (video) forget(job)
  else if (!(await api.cancelUpload(address))) throw new Error("YouTube did not end the upload")
  return video
}

/** What people may find on the channel, and the app leaves alone. */
export function unnamedNote(titles: readonly string[], isFailed = false): string | undefined {
  if (titles.length === 0) return undefined
  const names = [...new Set(titles)].map((title) => `"${title}"`).join(" and ")
  const when = isFailed ? "If you don't retry, YouTube" : "YouTube"
  return `${when} may list ${names} as an empty video, from an upload that stopped. Delete it in YouTube Studio if it does.`
}

/** Has people read what is being waited for. */
export const tellRetry = (job: PublishJob, context: RunContext) => (reason: string, waitMs: number) => {
  const seconds = Math.max(1, Math.round(waitMs / 1000))
  const why = reason.charAt(0).toUpperCase() + reason.slice(1)
  const now = "from" in job.now ? job.now.from : (job.now as Underway)
  context.go({ ...now, status: `${why}; trying again in ${seconds} s.` })
}

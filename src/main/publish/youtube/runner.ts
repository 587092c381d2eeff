import { stat } from "node:fs/promises"
import { extname } from "node:path"
import { setTimeout as sleepFor } from "node:timers/promises"
import {
  checkYouTubeDraft,
  checkYouTubeFile,
  checkYouTubeThumbnail,
  errors,
  type MediaFacts,
  type Problem,
  YOUTUBE,
} from "../../../shared/publish/checks"
import { privacyNote, youtubeVideoResource } from "../../../shared/publish/draft"
import type { PublishRecord } from "../../../shared/publish/job"
import { localIso, scheduleLabel } from "../../../shared/publish/schedule"
import { log } from "../../log/log"
import type { Fate } from "../dates"
import type { PublishJob, RunContext, Runner } from "../queue"
import type { VideoState, YouTubeApi } from "./api"
import { removeEmptyVideos } from "./empty-videos"
import { hasNoAccess, reasonOf, YouTubeError } from "./errors"
import { insist, type RetryPolicy, UploadError, type Waits } from "./patience"
import { endUpload, tellRetry, upload } from "./upload"

// Takes a video to the channel: checked, uploaded, with its thumbnail and playlist, followed until it plays, noted in the
// project. Each step is kept on the job, so that a restart goes on with the next.

export interface YouTubeRunnerOptions {
  /** The channel that is connected now; fails where it isn't this account. */
  api(account: { id: string; name: string }): Promise<YouTubeApi>
  fetch: typeof fetch
  probe(file: string): Promise<MediaFacts>
  /** The moment that the person says for the job's video by now; a publish may take hours. */
  saidDate?(job: PublishJob): Promise<string | undefined>
  /** Has the project's dates and stage follow what became of the job's video. */
  followed?(job: PublishJob, fate: Fate): Promise<unknown>
  /** Has a project that waits for no video any more be ready again. */
  settle?(projectId: string): Promise<unknown>
  isListed?(projectId: string): boolean
  now?: () => number
  pollMs?: number
  pollForMs?: number
  lookMs?: number
  retry?: RetryPolicy
  chunkBytes?: number
}

/** A time that is nearer than that can't be chosen any more. */
const SOON_MS = 60_000
/** So often a file may be replaced while it is being sent. */
const MOST_CHANGES = 5
/** Who cancels doesn't wait long for a connection. */
const BRIEFLY: RetryPolicy = { tries: 4, baseMs: 1000, maxMs: 4000 }

export function youtubeRunner(options: YouTubeRunnerOptions): Runner {
  const { now = Date.now, pollMs = 5000, pollForMs = 1_800_000, lookMs = 3000 } = options
  const uses = { ...options, now, lookMs }

  return {
    async run(job, context) {
      if (!job.postId) await sendInTurn(job, context)
      await finish(job, context, await options.api(job.account))
    },

    async cleanup(job, context) {
      if (!job.postId && !job.session && !job.pending?.length && !job.openings?.length) return undefined
      const api = await options.api(job.account)
      const waits = { retry: options.retry ?? BRIEFLY }
      await insist(waits, () => endUpload(job, api, uses))
      const count = await removeEmptyVideos(job, context, api, uses, waits)
      if (!job.postId) {
        log("info", `[publish] youtube upload of ${job.file} cancelled; ${count} empty video(s) deleted`)
        return "Nothing was left on YouTube."
      }
      await insist(waits, () => api.deleteVideo(job.postId!))
      await context.record(recordOf(job, "deleted", "Cancelled in Pelmor; the video was deleted from YouTube."))
      await settle(job)
      return "The video was deleted from YouTube."
    },
  }

  async function sendInTurn(job: PublishJob, context: RunContext): Promise<void> {
    // What is wrong already needn't wait in line.
    await check(job, context)
    const api = await options.api(job.account)
    const release = await context.uploadTurn()
    try {
      for (let again = 1; ; again++) {
        // The line may have been long: the time to go public went by, or the file is another one.
        await check(job, context)
        try {
          return await upload(job, context, api, uses)
        } catch (error) {
          const isChanged = error instanceof UploadError && error.kind === "changed"
          if (!isChanged || again === MOST_CHANGES) throw error
        }
      }
    } finally {
      release()
    }
  }

  /** Once more before any byte moves: time has gone by, and the file is the real one now. */
  async function check(job: PublishJob, context: RunContext): Promise<void> {
    if (!job.session) await takeDate(job, context)
    const { file, draft } = job
    const facts = await options.probe(file).catch(() => undefined)
    if (!facts) {
      throw new YouTubeError(`Pelmor cannot read ${file}. Check the file is still there, or export it again.`)
    }
    const { thumbnail } = draft
    const image = thumbnail ? await thumbnailProblems(thumbnail) : []
    const [problem] = errors([...checkYouTubeFile(facts), ...checkYouTubeDraft(draft, now()), ...image])
    if (problem) throw new YouTubeError(problem.message, { help: "file-refused" })
  }

  /** The date may have been moved since the person pressed Publish. */
  async function takeDate(job: PublishJob, context: RunContext): Promise<void> {
    const said = job.draft.visibility === "scheduled" ? await options.saidDate?.(job).catch(() => undefined) : undefined
    if (said && said !== job.draft.publishAt) context.update({ draft: { ...job.draft, publishAt: said } })
  }

  async function finish(job: PublishJob, context: RunContext, api: YouTubeApi): Promise<void> {
    const { signal, update } = context
    const { draft } = job
    const postId = job.postId!
    const waits: Waits = { retry: options.retry, signal, onRetry: tellRetry(context) }
    // After a restart some things are found out again.
    const note = (text: string) => {
      if (!job.notes.includes(text)) update({ notes: [...job.notes, text] })
    }
    let isLastTry = false
    /** Does a step once; what the service refuses becomes a note, and the video stays. */
    const step = async (
      name: string,
      status: string,
      work: () => Promise<unknown>,
      refused: (error: unknown) => string,
    ) => {
      if (job.steps?.includes(name)) return
      signal.throwIfAborted()
      update({ state: "finishing", status })
      try {
        await insist(waits, work)
      } catch (error) {
        signal.throwIfAborted()
        // Nobody refused anything.
        if (hasNoAccess(error)) throw error
        if (error instanceof UploadError && error.kind === "gave-up" && !isLastTry) return
        note(refused(error))
      }
      update({ steps: [...(job.steps ?? []), name] })
      await context.kept()
    }

    await context.record(recordOf(job, "processing"))
    // Beside the rest: the channel may take a minute to list them.
    const tidied = tidy(job, context, api, waits)

    const dress = async () => {
      if (job.isRevised) {
        const revise = () => api.revise(postId, youtubeVideoResource(draft))
        await step("details", "Changing what YouTube shows with it.", revise, (error) => {
          return `YouTube did not take the new details: ${reasonOf(error)}. Change them in YouTube Studio.`
        })
      }
      if (draft.thumbnail) {
        const set = () => api.setThumbnail(postId, draft.thumbnail!)
        await step("thumbnail", "Setting the thumbnail.", set, thumbnailRefused)
      }
      if (draft.playlistId) {
        const add = () => api.addToPlaylist(postId, draft.playlistId!)
        await step("playlist", "Adding it to the playlist.", add, (error) => {
          return `YouTube did not add it to the playlist: ${reasonOf(error)}. Add it in YouTube Studio.`
        })
      }
    }

    await dress()
    const { video: processed, isProcessed } = await followProcessing(job, context, api)
    // The connection may have been gone for a while.
    isLastTry = true
    await dress()
    if (!isProcessed) note("YouTube is still processing it. It plays at full quality once YouTube is done.")
    await tidied
    signal.throwIfAborted()
    const isScheduled = draft.visibility === "scheduled"
    // Its time may have come meanwhile: what YouTube says in the end decides.
    const latest = isScheduled || job.isRevised ? await api.video(postId).catch(() => undefined) : undefined
    const video = latest ?? processed
    const isOut = video?.privacy === "public"
    const kept = video?.privacy === "private" && video.publishAt ? localIso(Date.parse(video.publishAt)) : null
    const lessPublic = isScheduled && isOut ? undefined : privacyNote(draft.visibility, video?.privacy)
    if (lessPublic) note(lessPublic)
    const hasLostTime = isScheduled && video !== undefined && !isOut && !kept
    if (hasLostTime) {
      note("YouTube did not keep the time to go public, so the video stays private. Schedule it in YouTube Studio.")
    }
    if (isScheduled && video) update({ keptPublishAt: isOut ? draft.publishAt : kept })

    // Jobs of earlier versions have one video there.
    for (const old of [job.replaces ?? []].flat()) {
      const name = `replace ${old.postId}`
      if (job.steps?.includes(name)) continue
      signal.throwIfAborted()
      if (hasLostTime) {
        note(
          `The earlier video "${old.title}" was kept and still goes public at its time, since this cut lost its schedule. Delete one in YouTube Studio.`,
        )
        update({ steps: [...(job.steps ?? []), name] })
        continue
      }
      const work = () => replace(job, old, context, api)
      await step(name, "Deleting the video this one replaces.", work, (error) => {
        return `Pelmor could not delete the earlier video "${old.title}": ${reasonOf(error)}. Delete it in YouTube Studio.`
      })
    }

    signal.throwIfAborted()
    const fate = isScheduled && kept ? await atSaidDate(job, kept, api, waits, note) : undefined
    if (fate) update({ keptPublishAt: fate.waits })
    if (options.isListed?.(job.projectId) === false) {
      note(`Its project was taken off the list meanwhile. The video is on YouTube all the same: ${job.url}`)
    }
    update({ privacy: video?.privacy ?? job.privacy, progress: 1, status: undefined })
    await context.record(recordOf(job, isProcessed ? "processed" : "processing", job.notes.join(" ") || undefined))
    if (fate) await followed(job, fate)
    else if (isOut) await followed(job, { isOutSince: (isScheduled && draft.publishAt) || localIso(now()) })
    else if (!isScheduled) await followed(job, "undated")
    await settle(job)
  }

  /** Whoever moved the date while the video was on its way has the last word. */
  async function atSaidDate(
    job: PublishJob,
    kept: string,
    api: YouTubeApi,
    waits: Waits,
    note: (text: string) => void,
  ): Promise<{ waits: string; said: string }> {
    const said = (await options.saidDate?.(job).catch(() => undefined)) ?? kept
    if (Date.parse(said) === Date.parse(kept)) return { waits: kept, said }
    const [wanted, stays] = [said, kept].map((at) => scheduleLabel(Date.parse(at)))
    const stay = (why: string) => {
      note(`The date was moved to ${wanted} meanwhile, but the video still goes public on ${stays}: ${why}.`)
      return { waits: kept, said }
    }
    if (Date.parse(said) <= now() + SOON_MS) return stay("that time has passed")
    try {
      await insist(waits, () => api.reschedule(job.postId!, said))
    } catch (error) {
      waits.signal?.throwIfAborted()
      if (hasNoAccess(error)) throw error
      return stay(reasonOf(error))
    }
    return atSaidDate(job, said, api, waits, note)
  }

  async function tidy(job: PublishJob, context: RunContext, api: YouTubeApi, waits: Waits): Promise<void> {
    try {
      await removeEmptyVideos(job, context, api, uses, { ...waits, onRetry: undefined })
      context.update({ pending: undefined, openings: undefined })
    } catch (error) {
      if (context.signal.aborted) return
      log("warn", `[publish] could not remove empty videos beside ${job.postId}: ${(error as Error).message}`)
    }
  }

  /** Waits until the video plays, or for as long as people may want to. */
  async function followProcessing(
    job: PublishJob,
    context: RunContext,
    api: YouTubeApi,
  ): Promise<{ video?: VideoState; isProcessed: boolean }> {
    context.update({ state: "processing", status: undefined, progress: 0 })
    const deadline = now() + pollForMs
    let last: VideoState | undefined
    for (;;) {
      context.signal.throwIfAborted()
      // No answer is no news: a laptop may sleep, and the upload is done.
      const video = await api.video(job.postId!).catch((error) => {
        if ((error as { fatal?: boolean }).fatal) throw error
        return null
      })
      if (video === undefined) {
        await context.record(recordOf(job, "deleted", "YouTube no longer has this video."))
        await settle(job)
        context.update({ isLost: "gone" })
        throw new YouTubeError(
          "YouTube no longer has this video: it was deleted, or YouTube removed it. Look in YouTube Studio.",
        )
      }
      if (video) {
        last = video
        const { uploadStatus, processingStatus, privacy } = video
        if (uploadStatus === "failed" || uploadStatus === "rejected" || processingStatus === "failed") {
          const reason = video.rejectionReason ?? video.failureReason ?? "it did not say why"
          job.privacy = privacy
          await context.record(recordOf(job, "failed", `YouTube could not process it (${reason}).`))
          await settle(job)
          context.update({ isLost: "unplayable" })
          throw new YouTubeError(`YouTube could not process the video (${reason}). Export it again, then publish.`)
        }
        if (uploadStatus === "processed" || processingStatus === "succeeded") return { video, isProcessed: true }
        context.update({ progress: video.processingProgress ?? 0, privacy })
      }
      if (now() >= deadline) {
        if (last) return { video: last, isProcessed: false }
        throw new YouTubeError(
          "The video is on YouTube, but YouTube could not be asked how it stands. Check the connection, then retry to carry on.",
          { help: "connection" },
        )
      }
      await sleepFor(pollMs, undefined, { signal: context.signal }).catch(() => context.signal.throwIfAborted())
    }
  }

  /** The new cut is up, so the one that still waits goes. One that people may have seen stays. */
  async function replace(job: PublishJob, old: PublishRecord, context: RunContext, api: YouTubeApi): Promise<void> {
    if (old.postId === job.postId) return
    const note = (text: string) => context.update({ notes: [...new Set([...job.notes, text])] })
    const video = await api.video(old.postId)
    if (!video) {
      const gone = "YouTube no longer had it when the new cut replaced it."
      return context.record({ ...old, status: "deleted", note: gone })
    }
    // Whether it still waits the service says, and not this computer's clock.
    if (video.privacy !== "private" || !video.publishAt) {
      if (video.privacy !== "public") {
        return note(
          `The earlier video "${old.title}" is no longer scheduled on YouTube, so Pelmor kept it. Delete it in YouTube Studio if you no longer want it.`,
        )
      }
      note(
        `The earlier video "${old.title}" had already gone public, so Pelmor kept it and this cut is a separate video. Delete one in YouTube Studio if you want only one.`,
      )
      return context.record({ ...old, privacy: "public" })
    }
    context.signal.throwIfAborted()
    await api.deleteVideo(old.postId)
    log("info", `[publish] youtube video ${old.postId} deleted: replaced by ${job.postId}`)
    note(`The earlier scheduled video "${old.title}" was deleted from YouTube, so its link no longer works.`)
    await context.record({ ...old, status: "deleted", note: `Replaced by ${job.url}.` })
  }

  /** The video stands as it does, whatever becomes of the project's plan. */
  async function followed(job: PublishJob, fate: Fate): Promise<void> {
    await Promise.resolve(options.followed?.(job, fate)).catch(planFailed(job))
  }

  async function settle(job: PublishJob): Promise<void> {
    await Promise.resolve(options.settle?.(job.projectId)).catch(planFailed(job))
  }

  function recordOf(job: PublishJob, status: PublishRecord["status"], note?: string): PublishRecord {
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
      publishedAt: new Date(job.endedAt ?? now()).toISOString(),
      status,
      ...(note && { note }),
    }
  }
}

const planFailed =
  ({ projectId }: PublishJob) =>
  (error: Error) =>
    log("warn", `[publish] could not update the plan of ${projectId}: ${error.message}`)

/** What is wrong with an image on disk. */
export async function thumbnailProblems(path: string): Promise<Problem[]> {
  const file = await stat(path).catch(() => undefined)
  if (!file) {
    return [{ field: "thumbnail", level: "error", message: "The thumbnail image is no longer there. Choose it again." }]
  }
  return checkYouTubeThumbnail({ size: file.size, container: extname(path).slice(1).toLowerCase() })
}

function thumbnailRefused(error: unknown): string {
  const { status, reason } = error as YouTubeError
  if (status === 403 && reason !== "quotaExceeded") {
    return `YouTube did not take the custom thumbnail: a channel can use them once it is verified by phone (${YOUTUBE.verifyPhone}). Set one in YouTube Studio.`
  }
  return `YouTube did not take the thumbnail: ${reasonOf(error)}. Set one in YouTube Studio.`
}

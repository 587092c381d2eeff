import { stat } from "node:fs/promises"
import { extname } from "node:path"
import { setTimeout as sleepFor } from "node:timers/promises"
import type { PlanPatch } from "../../../shared/plan/plan"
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
import { localIso } from "../../../shared/publish/schedule"
import { log } from "../../log/log"
import type { PublishJob, RunContext, Runner } from "../queue"
import { type VideoState, videoType, watchUrl, type YouTubeApi } from "./api"
import { bare, YouTubeError } from "./errors"
import { type RetryPolicy, sendResumable, UploadError } from "./resumable"

// Takes a video to the channel: checked, uploaded, with its thumbnail and playlist, followed until it plays, noted in the
// project. Each step is kept on the job, so that a restart goes on with the next.

export interface YouTubeRunnerOptions {
  /** The channel that is connected now; fails where it isn't this account. */
  api(account: { id: string; name: string }): Promise<YouTubeApi>
  fetch: typeof fetch
  probe(file: string): Promise<MediaFacts>
  /** Moves the project's plan. */
  planned?(projectId: string, patch: PlanPatch): Promise<unknown>
  /** Has a project that waits for no video any more be ready again. */
  settle?(projectId: string): Promise<unknown>
  now?: () => number
  pollMs?: number
  pollForMs?: number
  /** Between looks for a video that a session made. */
  lookMs?: number
  retry?: RetryPolicy
  chunkBytes?: number
}

const PROGRESS_MS = 250

export function youtubeRunner(options: YouTubeRunnerOptions): Runner {
  const { now = Date.now, pollMs = 5000, pollForMs = 1_800_000, lookMs = 3000 } = options

  return {
    async run(job, context) {
      if (!job.postId) await upload(job, context)
      await finish(job, context, await options.api(job.account))
    },

    async cleanup(job, context) {
      if (!job.postId && !job.session && !job.pending?.length) return undefined
      const api = await options.api(job.account)
      if (job.postId) {
        await removePending(job, context, api, [job.postId])
        await api.deleteVideo(job.postId)
        await context.record(recordOf(job, "deleted", "Cancelled in Pelmor; the video was deleted from YouTube."))
        await movePlan(job, "settle")
        return "The video was deleted from YouTube."
      }
      if (job.session) await api.cancelUpload(job.session)
      for (let look = 0; look < 10 && !job.pending?.length; look++) {
        if (look > 0) await sleepFor(lookMs)
        const found = await newUploads(job, context, api, job.startedAt)
        if (found.length > 0) job.pending = found.slice(0, 1)
      }
      const count = await removePending(job, context, api, [])
      log("info", `[publish] youtube upload of ${job.file} cancelled; ${count} empty video(s) deleted`)
      return "Nothing was left on YouTube."
    },
  }

  async function upload(job: PublishJob, context: RunContext): Promise<void> {
    const { file, draft } = job
    await check(job)
    const { size, mtimeMs } = await stat(file)
    if (job.session && (job.stamp?.size !== size || job.stamp.mtimeMs !== mtimeMs)) {
      const note = "The file changed since its upload began, so it is uploading again from the start."
      context.update({ notes: [...job.notes, note], session: undefined })
    }
    const api = await options.api(job.account)
    context.update({ size })
    const release = await context.uploadTurn()
    try {
      const progress = job.sent ? job.sent / size : 0
      context.update({ state: "uploading", status: undefined, progress })
      const isResumed = job.session !== undefined
      if (!job.session) {
        const opened = now()
        const session = await api.createUpload(youtubeVideoResource(draft), size, videoType(file))
        context.update({ session, stamp: { size, mtimeMs }, sent: 0 })
        void notePending(job, context, api, opened)
      }
      const answer = await send(job, context, api, isResumed)
      const { id, status } = answer as { id?: string; status?: { privacyStatus?: string } }
      if (!id) {
        throw new YouTubeError(
          "YouTube took the file but did not say which video it made. Look for it in YouTube Studio.",
        )
      }
      context.update({
        ...{ postId: id, url: watchUrl(id), privacy: status?.privacyStatus, session: undefined },
        ...{ sent: size, progress: 1, state: "finishing", steps: [] },
      })
      await context.record(recordOf(job, "processing"))
      await removePending(job, context, api, [id])
    } finally {
      release()
    }
  }

  /** Once more before any byte moves: time has gone by, and the file is the real one now. */
  async function check({ file, draft }: PublishJob): Promise<void> {
    const facts = await options.probe(file).catch(() => undefined)
    if (!facts) {
      throw new YouTubeError(`Pelmor cannot read ${file}. Check the file is still there, or export it again.`)
    }
    const { thumbnail } = draft
    const image = thumbnail ? await thumbnailProblems(thumbnail) : []
    const [problem] = errors([...checkYouTubeFile(facts), ...checkYouTubeDraft(draft, now()), ...image])
    if (problem) throw new YouTubeError(problem.message, { help: "file-refused" })
  }

  async function send(job: PublishJob, context: RunContext, api: YouTubeApi, isResumed: boolean) {
    const size = job.size!
    let [isFirst, toldAt] = [isResumed, 0]
    try {
      return await sendResumable({
        fetch: options.fetch,
        session: job.session!,
        file: job.file,
        size,
        type: videoType(job.file),
        token: () => api.token(),
        signal: context.signal,
        retry: options.retry,
        chunkBytes: options.chunkBytes,
        onProgress(sent) {
          if (isFirst) log("info", `[publish] youtube upload of ${job.file} carries on from ${sent} of ${size} bytes`)
          isFirst = false
          if (sent < size && Date.now() - toldAt < PROGRESS_MS) return
          toldAt = Date.now()
          context.update({ sent, progress: sent / size, status: undefined })
        },
        onRetry(reason, waitMs) {
          const seconds = Math.max(1, Math.round(waitMs / 1000))
          const why = reason.charAt(0).toUpperCase() + reason.slice(1)
          context.update({ status: `${why}; trying again in ${seconds} s.` })
        },
      })
    } catch (error) {
      if (error instanceof UploadError && error.kind === "expired") context.update({ session: undefined, sent: 0 })
      throw error
    }
  }

  /** The channel lists the empty video of a session some seconds after that opened. */
  async function notePending(job: PublishJob, context: RunContext, api: YouTubeApi, since: number): Promise<void> {
    for (let look = 0; look < 20 && !context.signal.aborted; look++) {
      if (look > 0) await sleepFor(lookMs, undefined, { signal: context.signal, ref: false }).catch(() => {})
      if (context.signal.aborted) return
      const [found] = await newUploads(job, context, api, since)
      if (!found) continue
      context.update({ pending: [...(job.pending ?? []), found] })
      return
    }
  }

  async function newUploads(job: PublishJob, { others }: Pick<RunContext, "others">, api: YouTubeApi, since: number) {
    const found = await api.pendingUploads(job.account.id, job.draft.title.trim(), since).catch(() => [])
    const taken = others()
    return found.filter((id) => !taken.has(id) && !job.pending?.includes(id))
  }

  /** Deletes the empty videos that earlier sessions of a job left; gives how many. */
  async function removePending(
    job: PublishJob,
    context: Pick<RunContext, "others"> & Partial<Pick<RunContext, "update">>,
    api: YouTubeApi,
    keep: readonly string[],
  ): Promise<number> {
    const taken = context.others()
    const ids = (job.pending ?? []).filter((id) => !keep.includes(id) && !taken.has(id))
    const empty = await api.emptyUploads(ids).catch(() => [])
    for (const id of empty) await api.deleteVideo(id)
    if (context.update) context.update({ pending: undefined })
    else delete job.pending
    return empty.length
  }

  async function finish(job: PublishJob, context: RunContext, api: YouTubeApi): Promise<void> {
    const { signal, update } = context
    const { draft } = job
    const postId = job.postId!
    const note = (text: string) => update({ notes: [...job.notes, text] })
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
      await work().catch((error) => {
        signal.throwIfAborted()
        note(refused(error))
      })
      update({ steps: [...(job.steps ?? []), name] })
    }

    if (draft.thumbnail) {
      const set = () => api.setThumbnail(postId, draft.thumbnail!)
      await step("thumbnail", "Setting the thumbnail.", set, thumbnailRefused)
    }
    if (draft.playlistId) {
      const add = () => api.addToPlaylist(postId, draft.playlistId!)
      await step("playlist", "Adding it to the playlist.", add, (error) => {
        return `YouTube did not add it to the playlist: ${bare(error)}. Add it in YouTube Studio.`
      })
    }

    const { video, isProcessed } = await followProcessing(job, context, api)
    if (!isProcessed) note("YouTube is still processing it. It plays at full quality once YouTube is done.")
    const kept = video?.privacy === "private" && video.publishAt ? localIso(Date.parse(video.publishAt)) : null
    const lessPublic = privacyNote(draft.visibility, video?.privacy)
    if (lessPublic) note(lessPublic)
    const isScheduled = draft.visibility === "scheduled"
    if (isScheduled && video) {
      update({ keptPublishAt: kept })
      if (!kept) {
        note("YouTube did not keep the time to go public, so the video stays private. Schedule it in YouTube Studio.")
      }
    }

    if (job.replaces && !job.steps?.includes("replace")) {
      const { title } = job.replaces
      signal.throwIfAborted()
      if (isScheduled && video && !kept) {
        note(
          `The earlier video "${title}" was kept and still goes public at its time, since this cut lost its schedule. Delete one in YouTube Studio.`,
        )
        update({ steps: [...(job.steps ?? []), "replace"] })
      } else {
        const refused = (error: unknown) =>
          `Pelmor could not delete the earlier video "${title}": ${bare(error)}. Delete it in YouTube Studio.`
        const replaced = job.replaces
        await step(
          "replace",
          "Deleting the video this one replaces.",
          () => replace(job, replaced, context, api),
          refused,
        )
      }
    }

    signal.throwIfAborted()
    update({ privacy: video?.privacy ?? job.privacy, progress: 1, status: undefined })
    await context.record(recordOf(job, isProcessed ? "processed" : "processing", job.notes.join(" ") || undefined))
    if (isScheduled && kept) await movePlan(job, { stage: "scheduled", publishAt: kept })
    else if (video?.privacy === "public") await movePlan(job, { stage: "published" })
    else await movePlan(job, "settle")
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
        await movePlan(job, "settle")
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
          await movePlan(job, "settle")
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
    const note = (text: string) => context.update({ notes: [...job.notes, text] })
    const video = await api.video(old.postId)
    if (!video) {
      const gone = "YouTube no longer had it when the new cut replaced it."
      return context.record({ ...old, status: "deleted", note: gone })
    }
    if (video.privacy !== "private" || !(Date.parse(video.publishAt ?? "") > now())) {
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

  async function movePlan({ projectId }: PublishJob, to: PlanPatch | "settle"): Promise<void> {
    try {
      await (to === "settle" ? options.settle?.(projectId) : options.planned?.(projectId, to))
    } catch (error) {
      log("warn", `[publish] could not update the plan of ${projectId}: ${(error as Error).message}`)
    }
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

/** What is wrong with an image on disk. */
export async function thumbnailProblems(path: string): Promise<Problem[]> {
  const file = await stat(path).catch(() => undefined)
  if (!file) {
    return [{ field: "thumbnail", level: "error", message: "The thumbnail image is no longer there. Choose it again." }]
  }
  return checkYouTubeThumbnail({ size: file.size, container: extname(path).slice(1).toLowerCase() })
}

function thumbnailRefused(error: unknown): string {
  if ((error as YouTubeError).status === 403) {
    return `YouTube did not take the custom thumbnail: a channel can use them once it is verified by phone (${YOUTUBE.verifyPhone}). Set one in YouTube Studio.`
  }
  return `YouTube did not take the thumbnail: ${bare(error)}. Set one in YouTube Studio.`
}

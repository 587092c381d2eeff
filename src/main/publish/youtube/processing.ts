/*
 * Polls an uploaded video until it is processed, has failed or is gone, or until the time allowed
 * runs out. A poll gives a state, undefined for a video that isn't there, or null for no answer;
 * null just leads to another try while time is left. A lost video is put on record and settled
 * before the error is thrown, so the record stands although the run fails.
 */
import { setTimeout as sleepFor } from "node:timers/promises"
import type { Lost, OwnVideo, PublishJob } from "../queue/job"
import type { RunContext } from "../queue/queue"
import type { VideoState, YouTubeApi } from "./api"
import { YouTubeError } from "./errors"
import type { RunnerUses } from "./uses"
import { recordOf } from "./video-record"

/** The video is there no more, or nobody can watch it. */
class LostVideo extends YouTubeError {
  constructor(
    message: string,
    readonly lost: Lost,
  ) {
    super(message)
  }
}

/** Waits until the video plays, or for as long as people may want to. */
export async function followProcessing(
  job: PublishJob,
  own: OwnVideo,
  context: RunContext,
  api: YouTubeApi,
  { now, pollMs, pollForMs, settle }: RunnerUses,
): Promise<{ video?: VideoState; isProcessed: boolean }> {
  context.go({ state: "processing", video: own })
  // Checked only after a poll, so the video is asked about at least once even if pollForMs is 0.
  const deadline = now() + pollForMs
  let last: VideoState | undefined
  for (;;) {
    context.signal.throwIfAborted()
    // No answer is no news: a laptop may sleep, and the upload is done.
    const video = await api.video(own.postId).catch((error) => {
      if ((error as { fatal?: boolean }).fatal) throw error
      return null
    })
    if (video === undefined) {
      await context.record(recordOf(job, own, "deleted", now(), "YouTube no longer has this video."))
      await settle(job)
      throw new LostVideo(
        "YouTube no longer has this video: it was deleted, or YouTube removed it. Look in YouTube Studio.",
        "gone",
      )
    }
    if (video) {
      last = video
      const { uploadStatus, processingStatus, privacy } = video
      if (uploadStatus === "failed" || uploadStatus === "rejected" || processingStatus === "failed") {
        const reason = video.rejectionReason ?? video.failureReason ?? "it did not say why"
        const note = `YouTube could not process it (${reason}).`
        await context.record(recordOf(job, { ...own, privacy }, "failed", now(), note))
        await settle(job)
        throw new LostVideo(
          `YouTube could not process the video (${reason}). Export it again, then publish.`,
          "unplayable",
        )
      }
      if (uploadStatus === "processed" || processingStatus === "succeeded") return { video, isProcessed: true }
      context.go({ state: "processing", video: own, progress: video.processingProgress ?? 0 })
    }
    // Running out of time is no failure if an earlier poll was answered: the last known state goes
    // back as not processed.
    if (now() >= deadline) {
      if (last) return { video: last, isProcessed: false }
      throw new YouTubeError(
        "The video is on YouTube, but YouTube could not be asked how it stands. Check the connection, then retry to carry on.",
        { help: "connection" },
      )
    }
    // An abort ends the sleep early, and the rethrow passes on the signal's own reason in place of
    // the timer's AbortError.
    await sleepFor(pollMs, undefined, { signal: context.signal }).catch(() => context.signal.throwIfAborted())
  }
}

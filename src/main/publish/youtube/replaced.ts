import type { PublishRecord } from "../../../shared/publish/job"
import { log } from "../../log/log"
import type { PublishJob, RunContext } from "../queue"
import type { YouTubeApi } from "./api"

/** The new cut is up, so the one that still waits goes. One that people may have seen stays. */
export async function removeReplaced(
  job: PublishJob,
  old: PublishRecord,
  context: RunContext,
  api: YouTubeApi,
): Promise<void> {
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

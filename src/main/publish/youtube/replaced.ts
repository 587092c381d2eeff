/*
 * Clears away the earlier scheduled video once its replacement is uploaded, and brings the old
 * record and the person's notes in line with what was found. The decision is made on the state
 * that removeVideo fetches, not on the old record.
 */
import type { PublishRecord } from "../../../shared/publish/job"
import { log } from "../../log/log"
import type { OwnVideo } from "../queue/job"
import type { RunContext } from "../queue/queue"
import type { YouTubeApi } from "./api"
import { isWaiting, removeVideo } from "./own-video"

/** The new cut is up, so the one that still waits goes. One that people may have seen stays. */
export async function removeReplaced(
  own: OwnVideo,
  old: PublishRecord,
  context: RunContext,
  api: YouTubeApi,
): Promise<void> {
  // Without this, a record of the very same video would get the new upload deleted.
  if (old.postId === own.postId) return
  // removeVideo gives undefined both for a deleted video and for one already gone; only the
  // callback having run tells them apart.
  let isThere = false
  const stays = await removeVideo(api, old.postId, (video) => {
    context.signal.throwIfAborted()
    isThere = true
    return isWaiting(video)
  })
  if (stays?.privacy === "public") {
    context.note(
      `The earlier video "${old.title}" had already gone public, so Pelmor kept it and this cut is a separate video. Delete one in YouTube Studio if you want only one.`,
    )
    return context.record({ ...old, privacy: "public" })
  }
  // Neither public nor waiting, such as unlisted or private without a date: the old record stays
  // as it was.
  if (stays) {
    return context.note(
      `The earlier video "${old.title}" is no longer scheduled on YouTube, so Pelmor kept it. Delete it in YouTube Studio if you no longer want it.`,
    )
  }
  if (!isThere) {
    const gone = "YouTube no longer had it when the new cut replaced it."
    return context.record({ ...old, status: "deleted", note: gone })
  }
  log("info", `[publish] youtube video ${old.postId} deleted: replaced by ${own.postId}`)
  context.note(`The earlier scheduled video "${old.title}" was deleted from YouTube, so its link no longer works.`)
  await context.record({ ...old, status: "deleted", note: `Replaced by ${own.url}.` })
}

import { stat } from "node:fs/promises"
import { extname } from "node:path"
import {
  checkYouTubeDraft,
  checkYouTubeFile,
  checkYouTubeThumbnail,
  errors,
  type Problem,
} from "../../../shared/publish/checks"
import { log } from "../../log/log"
import type { PublishJob, RunContext, Runner } from "../queue"
import { removeEmptyVideos } from "./empty-videos"
import { YouTubeError } from "./errors"
import { insist, type RetryPolicy, UploadError } from "./patience"
import { endUpload, upload } from "./upload"
import { UploadedVideo } from "./uploaded-video"
import { usesOf, type YouTubeRunnerOptions } from "./uses"
import { recordOf } from "./video-record"

// Takes a video to the channel: checked, uploaded, with its thumbnail and playlist, followed until it plays, noted in the
// project. Each step is kept on the job, so that a restart goes on with the next.

/** So often a file may be replaced while it is being sent. */
const MOST_CHANGES = 5
/** Who cancels doesn't wait long for a connection. */
const BRIEFLY: RetryPolicy = { tries: 4, baseMs: 1000, maxMs: 4000 }

export function youtubeRunner(options: YouTubeRunnerOptions): Runner {
  const uses = usesOf(options)

  return {
    async run(job, context) {
      if (!job.postId) await sendInTurn(job, context)
      await new UploadedVideo(job, context, await uses.api(job.account), uses).finish()
    },

    async cleanup(job, context) {
      if (!job.postId && !job.session && !job.pending?.length && !job.openings?.length) return undefined
      const api = await uses.api(job.account)
      const waits = { retry: uses.retry ?? BRIEFLY }
      await insist(waits, () => endUpload(job, api, uses))
      const count = await removeEmptyVideos(job, context, api, uses, waits)
      if (!job.postId) {
        log("info", `[publish] youtube upload of ${job.file} cancelled; ${count} empty video(s) deleted`)
        return "Nothing was left on YouTube."
      }
      await insist(waits, () => api.deleteVideo(job.postId!))
      await context.record(
        recordOf(job, "deleted", uses.now(), "Cancelled in Pelmor; the video was deleted from YouTube."),
      )
      await uses.settle(job)
      return "The video was deleted from YouTube."
    },
  }

  async function sendInTurn(job: PublishJob, context: RunContext): Promise<void> {
    // What is wrong already needn't wait in line.
    await check(job, context)
    const api = await uses.api(job.account)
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
    const facts = await uses.probe(file).catch(() => undefined)
    if (!facts) {
      throw new YouTubeError(`Pelmor cannot read ${file}. Check the file is still there, or export it again.`)
    }
    const { thumbnail } = draft
    const image = thumbnail ? await thumbnailProblems(thumbnail) : []
    const [problem] = errors([...checkYouTubeFile(facts), ...checkYouTubeDraft(draft, uses.now()), ...image])
    if (problem) throw new YouTubeError(problem.message, { help: "file-refused" })
  }

  /** The date may have been moved since the person pressed Publish. */
  async function takeDate(job: PublishJob, context: RunContext): Promise<void> {
    const said = job.draft.visibility === "scheduled" ? await uses.saidDate(job) : undefined
    if (said && said !== job.draft.publishAt) context.update({ draft: { ...job.draft, publishAt: said } })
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

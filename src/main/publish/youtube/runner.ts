import { stat } from "node:fs/promises"
import { extname } from "node:path"
import {
  checkYouTubeDraft,
  checkYouTubeFile,
  checkYouTubeThumbnail,
  errors,
  type Problem,
} from "../../../shared/publish/checks"
import { ifMissing } from "../../files/if-missing"
import { type OwnVideo, type PublishJob, partsOf } from "../queue/job"
import type { RunContext, Runner } from "../queue/queue"
import { ChosenFilm } from "./chosen-film"
import { YouTubeError } from "./errors"
import { isTakenOver, removeVideo, standingOf, standsAs } from "./own-video"
import { insist, type RetryPolicy } from "./patience"
import { endUpload, unnamedNote, upload } from "./upload"
import { UploadedVideo } from "./uploaded-video"
import { usesOf, type YouTubeRunnerOptions } from "./uses"
import { recordOf } from "./video-record"

// Takes a video to the channel: checked, uploaded, with its thumbnail and playlist, followed until it plays, noted in the
// project. Each step is kept on the job, so that a restart goes on with the next.

/** Who cancels doesn't wait long for a connection. */
const BRIEFLY: RetryPolicy = { tries: 4, baseMs: 1000, maxMs: 4000 }

export function youtubeRunner(options: YouTubeRunnerOptions): Runner {
  const uses = usesOf(options)

  return {
    async run(job, context) {
      try {
        const video = partsOf(job).video ?? (await sendInTurn(job, context))
        return await new UploadedVideo(job, video, context, await uses.api(job.account), uses).finish()
      } catch (error) {
        const unnamed = partsOf(job).video ? undefined : unnamedNote(job.unnamed, true)
        if (unnamed && !context.signal.aborted) context.note(unnamed)
        throw error
      }
    },

    async cleanup(job, context, isLate) {
      const { left } = job
      const note = () => unnamedNote(job.unnamed)
      if (!left) return note()
      const api = await uses.api(job.account)
      const waits = { retry: uses.retry ?? BRIEFLY }
      const own = "video" in left ? left.video : await insist(waits, () => endUpload(job, left.session, api, uses))
      if (!own) return note()
      // Until it is gone, the next try knows of it.
      job.left = { video: own }
      const stays = await insist(waits, () =>
        removeVideo(api, own.postId, (video) => {
          const isSeen = video.privacy !== "private"
          return !isTakenOver(video, standingOf(own)) && !(isLate && isSeen)
        }),
      )
      if (stays) {
        const kept = `It is ${standsAs(stays)} on YouTube by now, so Pelmor left it there: ${own.url}. Delete it in YouTube Studio if you don't want it.`
        await context.record(recordOf(job, { ...own, privacy: stays.privacy }, "processed", uses.now(), kept))
        await uses.settle(job)
        return kept
      }
      const gone = "Cancelled in Pelmor; the video was deleted from YouTube."
      await context.record(recordOf(job, own, "deleted", uses.now(), gone))
      await uses.settle(job)
      return "The video was deleted from YouTube."
    },
  }

  async function sendInTurn(job: PublishJob, context: RunContext): Promise<OwnVideo> {
    const { chosen, session } = partsOf(job)
    const film = await ChosenFilm.hold(job.file, chosen)
    try {
      context.go({ state: "queued", chosen: film.stamp, session })
      // What is wrong already needn't wait in line.
      const facts = await uses.probe(job.file).catch(ifMissing(undefined))
      if (!facts) throw unreadable(job.file)
      refuse(checkYouTubeFile(facts))
      await checkDraft(job)
      const api = await uses.api(job.account)
      const release = await context.uploadTurn()
      try {
        // The line may have been long, and the time to go public went by.
        await checkDraft(job)
        return await upload(job, film, context, api, uses)
      } finally {
        release()
      }
    } finally {
      await film.release()
    }
  }

  async function checkDraft(job: PublishJob): Promise<void> {
    const { draft } = job
    // The date may have been moved since the person pressed Publish.
    const isDated = draft.visibility === "scheduled" && !partsOf(job).session
    const said = isDated ? await uses.saidDate(job) : undefined
    if (said) job.draft = { ...draft, publishAt: said }
    const image = draft.thumbnail ? await thumbnailProblems(draft.thumbnail) : []
    refuse([...checkYouTubeDraft(job.draft, uses.now()), ...image])
  }
}

const unreadable = (file: string) =>
  new YouTubeError(`Pelmor cannot read ${file}. Check the file is still there, or export it again.`)

function refuse(problems: readonly Problem[]): void {
  const [problem] = errors(problems)
  if (problem) throw new YouTubeError(problem.message, { help: "file-refused" })
}

/** What is wrong with an image on disk. */
export async function thumbnailProblems(path: string): Promise<Problem[]> {
  const file = await stat(path).catch(ifMissing(undefined))
  if (!file) {
    return [{ field: "thumbnail", level: "error", message: "The thumbnail image is no longer there. Choose it again." }]
  }
  return checkYouTubeThumbnail({ size: file.size, container: extname(path).slice(1).toLowerCase() })
}

/*
 * Takes a video that is already on YouTube through the rest of its publishing: details, thumbnail
 * and playlist, the wait for processing, the check of who can see it, the deletion of videos it
 * replaces, and the project's record. All of this shares one `OwnVideo`, which is replaced at each
 * change and handed to the run context, and which lists the steps that are done. A step whose name
 * is in that list is skipped, so a run that starts over goes on after the last step kept.
 */
import { YOUTUBE } from "../../../shared/publish/checks"
import { privacyNote } from "../../../shared/publish/draft"
import { localIso, scheduleLabel } from "../../../shared/publish/schedule"
import { isSameVideo, type OwnVideo, type PublishJob } from "../queue/job"
import type { RunContext } from "../queue/queue"
import type { VideoState, YouTubeApi } from "./api"
import { hasNoAccess, reasonOf, type YouTubeError } from "./errors"
import { changeDetails, standsAs } from "./own-video"
import { insist, UploadError, type Waits } from "./patience"
import { followProcessing } from "./processing"
import { removeReplaced } from "./replaced"
import { tellRetry, unnamedNote } from "./upload"
import type { RunnerUses } from "./uses"
import { recordOf } from "./video-record"

/** A time that is nearer than that can't be chosen any more. */
const SOON_MS = 60_000

/** What YouTube says in the end of when a video is seen. */
interface Outcome {
  video?: VideoState
  /**
   * False also when YouTube's state could not be learned.
   */
  isOut: boolean
  /** The time to go public that YouTube keeps; null for none. */
  kept: string | null
  /** It was to go public at a time, and YouTube has none. */
  hasLostTime: boolean
}

/** A video that is on YouTube: all that goes with it is done here, until it plays and the project knows of it. */
export class UploadedVideo {
  readonly #waits: Waits
  #video: OwnVideo
  /**
   * While false, a step that ran out of retries stays undone for the second round; once true, it
   * becomes a note and counts as done.
   */
  #isLastTry = false
  /** Somebody chose in YouTube's own pages who sees it. */
  #isTakenOver = false

  constructor(
    private readonly job: PublishJob,
    video: OwnVideo,
    private readonly context: RunContext,
    private readonly api: YouTubeApi,
    private readonly uses: RunnerUses,
  ) {
    this.#waits = { retry: uses.retry, signal: context.signal, onRetry: tellRetry(job, context) }
    this.#video = video
  }

  /**
   * The steps run before and after the wait for processing; the second round does just what the
   * first gave up on. Replaced videos are dealt with after the outcome is known, since a lost
   * schedule spares them.
   */
  async finish(): Promise<OwnVideo> {
    const { job, context, api, uses } = this
    // Recorded before any step, so the project knows of the video even when a later step throws.
    await context.record(recordOf(job, this.#video, "processing", uses.now()))
    await this.#dress()
    const { video, isProcessed } = await followProcessing(job, this.#video, context, api, uses)
    // The connection may have been gone for a while.
    this.#isLastTry = true
    await this.#dress()
    if (!isProcessed) context.note("YouTube is still processing it. It plays at full quality once YouTube is done.")
    const unnamed = unnamedNote(job.unnamed)
    if (unnamed) context.note(unnamed)
    const outcome = await this.#outcome(video)
    await this.#removeReplaced(outcome)
    context.signal.throwIfAborted()
    await this.#noteInProject(outcome, isProcessed)
    return this.#video
  }

  /** The details, the thumbnail and the playlist. */
  async #dress(): Promise<void> {
    const { draft } = this.job
    const { postId, details } = this.#video
    // When nothing differs, no "details" step is noted, and `#outcome` reads that name as a reason
    // to ask YouTube again.
    if (!isSameVideo(details, draft)) {
      const revise = async () => {
        const { visibility, publishAt } = details
        const stays = await changeDetails(this.api, this.#video, draft)
        // The explicit undefined clears a time kept earlier, so the record falls back to the
        // draft's.
        if (!stays) return this.#know({ details: draft, keptPublishAt: undefined })
        this.#isTakenOver = true
        this.#know({ details: { ...draft, visibility, publishAt } })
        this.context.note(
          `It is ${standsAs(stays)} on YouTube by now, so Pelmor left that as it is. Change it in YouTube Studio.`,
        )
      }
      await this.#step("details", "Changing what YouTube shows with it.", revise, (error) => {
        return `YouTube did not take the new details: ${reasonOf(error)}. Change them in YouTube Studio.`
      })
    }
    if (draft.thumbnail) {
      const set = () => this.api.setThumbnail(postId, draft.thumbnail!)
      await this.#step("thumbnail", "Setting the thumbnail.", set, thumbnailRefused)
    }
    if (draft.playlistId) {
      const add = () => this.api.addToPlaylist(postId, draft.playlistId!)
      await this.#step("playlist", "Adding it to the playlist.", add, (error) => {
        return `YouTube did not add it to the playlist: ${reasonOf(error)}. Add it in YouTube Studio.`
      })
    }
  }

  async #outcome(processed: VideoState | undefined): Promise<Outcome> {
    const { draft } = this.job
    const { postId, steps } = this.#video
    const isScheduled = draft.visibility === "scheduled"
    // Its time may have come meanwhile: what YouTube says in the end decides.
    const isNews = isScheduled || steps.includes("details")
    // A failed read ends nothing: the state from the wait for processing is used instead.
    const latest = isNews ? await this.api.video(postId).catch(() => undefined) : undefined
    const video = latest ?? processed
    const isOut = video?.privacy === "public"
    const kept = video?.privacy === "private" && video.publishAt ? localIso(Date.parse(video.publishAt)) : null
    // A scheduled video that is already public, or one whose visibility was chosen on YouTube,
    // needs no note about differing from the draft.
    const isAsked = (isScheduled && isOut) || this.#isTakenOver
    const lessPublic = isAsked ? undefined : privacyNote(draft.visibility, video?.privacy)
    if (lessPublic) this.context.note(lessPublic)
    // Without any state from YouTube nothing counts as lost, so silence neither causes a note nor
    // spares the replaced videos.
    const hasLostTime = isScheduled && video !== undefined && !isOut && !kept
    if (hasLostTime && !this.#isTakenOver) {
      this.context.note(
        `YouTube did not keep the time to go public, so the video stays ${video.privacy ?? "private"}. Schedule it in YouTube Studio.`,
      )
    }
    // Null is stored when YouTube keeps no time, which differs from undefined: the record then
    // shows no time rather than the draft's.
    if (isScheduled && video) this.#know({ keptPublishAt: isOut ? draft.publishAt : kept })
    return { video, isOut, kept, hasLostTime }
  }

  async #removeReplaced({ hasLostTime }: Outcome): Promise<void> {
    const { job, context } = this
    for (const old of job.replaces) {
      // Each replaced video has a step name of its own, so a run that stops between two deletions
      // goes on with the next.
      const name = `replace ${old.postId}`
      if (this.#video.steps.includes(name)) continue
      context.signal.throwIfAborted()
      if (hasLostTime) {
        this.context.note(
          `The earlier video "${old.title}" was kept and still goes public at its time, since this cut lost its schedule. Delete one in YouTube Studio.`,
        )
        // Marked as done though nothing was deleted, so that a later run doesn't repeat the note.
        this.#know({ steps: [...this.#video.steps, name] })
        continue
      }
      const work = () => removeReplaced(this.#video, old, context, this.api)
      await this.#step(name, "Deleting the video this one replaces.", work, (error) => {
        return `Pelmor could not delete the earlier video "${old.title}": ${reasonOf(error)}. Delete it in YouTube Studio.`
      })
    }
  }

  async #noteInProject({ video, isOut, kept }: Outcome, isProcessed: boolean): Promise<void> {
    const { job, context, uses } = this
    const { draft } = job
    const isScheduled = draft.visibility === "scheduled"
    const fate = isScheduled && kept ? await this.#atSaidDate(kept) : undefined
    if (fate) this.#know({ keptPublishAt: fate.waits })
    if (uses.isListed?.(job.projectId) === false) {
      this.context.note(
        `Its project was taken off the list meanwhile. The video is on YouTube all the same: ${this.#video.url}`,
      )
    }
    this.#know({ privacy: video?.privacy ?? this.#video.privacy })
    const status = isProcessed ? "processed" : "processing"
    // Written after `#atSaidDate`, which can still change the kept time and add notes that belong
    // in the record.
    await context.record(recordOf(job, this.#video, status, uses.now(), job.notes.join(" ") || undefined))
    // A scheduled video that is neither public nor has a kept time matches none of these branches,
    // so `followed` isn't called for it.
    if (fate) await uses.followed(job, fate)
    else if (isOut) await uses.followed(job, { isOutSince: (isScheduled && draft.publishAt) || localIso(uses.now()) })
    else if (!isScheduled) await uses.followed(job, "undated")
    await uses.settle(job)
  }

  /** Whoever moved the date while the video was on its way has the last word. */
  async #atSaidDate(kept: string): Promise<{ waits: string; said: string }> {
    const said = (await this.uses.saidDate(this.job)) ?? kept
    // Compares moments, not text: 10:00+01:00 and 09:00Z are the same time and need no change.
    if (Date.parse(said) === Date.parse(kept)) return { waits: kept, said }
    const [wanted, stays] = [said, kept].map((at) => scheduleLabel(Date.parse(at)))
    const stay = (why: string) => {
      this.context.note(
        `The date was moved to ${wanted} meanwhile, but the video still goes public on ${stays}: ${why}.`,
      )
      return { waits: kept, said }
    }
    // With the margin of 60 seconds, a date 45 seconds ahead already counts as passed, and one 61
    // seconds ahead is still sent.
    if (Date.parse(said) <= this.uses.now() + SOON_MS) return stay("that time has passed")
    try {
      const publishAt = new Date(said).toISOString()
      await insist(this.#waits, () => this.api.change(this.#video.postId, {}, { publishAt }))
    } catch (error) {
      this.context.signal.throwIfAborted()
      if (hasNoAccess(error)) throw error
      return stay(reasonOf(error))
    }
    // The date may have moved again during the change, so it is asked for once more, with the new
    // time as the kept one. This ends when both agree or a change is turned down.
    return this.#atSaidDate(said)
  }

  /** Does a step once; what the service refuses becomes a note, and the video stays. */
  async #step(
    name: string,
    status: string,
    work: () => Promise<unknown>,
    refused: (error: unknown) => string,
  ): Promise<void> {
    const { context } = this
    const { signal } = context
    if (this.#video.steps.includes(name)) return
    signal.throwIfAborted()
    context.go({ state: "finishing", video: this.#video, status })
    try {
      await insist(this.#waits, work)
    } catch (error) {
      // A cancellation also lands here; it must be thrown on, or it would be noted as a refusal
      // and the step marked as done.
      signal.throwIfAborted()
      // Nobody refused anything.
      if (hasNoAccess(error)) throw error
      // Returns without adding the name, so the second round of `#dress` finds the step still
      // open.
      if (error instanceof UploadError && error.kind === "gave-up" && !this.#isLastTry) return
      this.context.note(refused(error))
    }
    // Reached after a refusal too: a refused step is noted once and not tried again by a later
    // run.
    this.#know({ steps: [...this.#video.steps, name] })
    await context.kept()
  }

  /**
   * Puts a new object in place of the old one, so take `steps` from `this.#video` at the time of
   * the call, not from an earlier copy.
   */
  #know(news: Partial<OwnVideo>): void {
    this.#video = { ...this.#video, ...news }
    this.context.go({ state: "finishing", video: this.#video })
  }
}

function thumbnailRefused(error: unknown): string {
  const { status, reason } = error as YouTubeError
  // A 403 for a used-up quota says nothing about the channel's verification, so it gets the
  // general message below.
  if (status === 403 && reason !== "quotaExceeded") {
    return `YouTube did not take the custom thumbnail: a channel can use them once it is verified by phone (${YOUTUBE.verifyPhone}). Set one in YouTube Studio.`
  }
  return `YouTube did not take the thumbnail: ${reasonOf(error)}. Set one in YouTube Studio.`
}

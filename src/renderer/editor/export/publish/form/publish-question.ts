/*
 * Words the confirmation that comes up before a publish. publishQuestion gathers one entry for
 * each consequence: a scheduled video that changes at once, videos that get replaced, videos on
 * another channel, a publish under way, media offline. The first entry gives the dialog its title
 * and button, and the bodies of all are joined into one text. Nothing is shown, published or
 * deleted here: the caller asks the question and acts on the answer.
 */
import { lackOf, type OfflineMedia, offlineFiles, offlineSentence } from "../../../../../shared/export/offline"
import type { YouTubeVisibility } from "../../../../../shared/publish/draft"
import type { PublishRecord } from "../../../../../shared/publish/job"
import { type Schedule, scheduleLabel } from "../../../../../shared/publish/schedule"
import type { Question } from "../../../ui/dialog/ask"

export interface PublishPlan {
  schedule: Schedule
  /** The connected channel. */
  channel?: string
  /** Another publish of the scene that is under way. */
  under?: { title: string }
  /** The scene's videos that YouTube holds back until their time. */
  held: readonly PublishRecord[]
  /** The one of them that has this film, if that goes out now. */
  there?: PublishRecord
  /** Who sees it then. */
  visibility?: YouTubeVisibility
  /** Media that the film would miss. */
  offline: readonly OfflineMedia[]
}

/** The one question before a publish, which says all that will come of it; nothing where nothing speaks against it. */
export function publishQuestion(plan: PublishPlan): Question | undefined {
  const { schedule, channel, under, held, there, visibility = "private", offline } = plan
  // The comparison with `there` is by object, so `there` has to be taken from `held` itself and
  // not be a copy. With no connected channel nothing counts as replaced, and each held video gets
  // the other-channel entry below. The form's publish picks the videos to delete with the same
  // filter; the two must stay alike, or the question tells of other videos than the ones that go.
  const replaced = held.filter((video) => video.account.id === channel && video !== there)
  const asked = [
    ...(there ? [nowPublic(there, visibility)] : []),
    ...(replaced.length > 0 ? [replacing(replaced, schedule)] : []),
    ...held.filter(({ account }) => account.id !== channel).map(beside),
    ...(under
      ? [
          {
            title: "Publish it a second time?",
            body: `"${under.title}" is on its way to YouTube already. Publishing again makes another video of this scene.`,
            confirm: "Publish Again",
          },
        ]
      : []),
    ...(offline.length > 0
      ? [
          {
            title: offlineFiles(offline).length > 0 ? "Publish with media offline?" : `Publish ${lackOf(offline)}?`,
            body: `${offlineSentence(offline)}. The video goes out ${lackOf(offline)}.`,
            confirm: "Publish Anyway",
          },
        ]
      : []),
  ]
  const [first] = asked
  // With one video to replace and one file offline, the title is "Replace the scheduled video?",
  // the button "Publish and Replace", and the body tells of both. An empty list leaves `first`
  // undefined, and so the result.
  return first && { ...first, body: asked.map(({ body }) => body).join(" "), danger: replaced.length > 0 }
}

function replacing(videos: readonly PublishRecord[], { mode, at }: Schedule) {
  const when = mode === "scheduled" && at !== undefined ? `scheduled for ${scheduleLabel(at)}` : "published now"
  const which = videos.map(({ title, publishAt }) => `"${title}", which waits for ${labelOf(publishAt)}`).join(", and ")
  const isOne = videos.length === 1
  // Each text ends with the start of a sentence that the body below finishes with "goes public
  // before then, it is kept", so the two have to be changed together.
  const gone = isOne ? "so its link stops working. If that video" : "so their links stop working. If one of them"
  return {
    title: isOne ? "Replace the scheduled video?" : `Replace ${videos.length} scheduled videos?`,
    body: `YouTube gets this cut as a new video, ${when}. Once it has uploaded, Pelmor deletes ${which}, ${gone} goes public before then, it is kept.`,
    confirm: "Publish and Replace",
  }
}

function nowPublic({ title, publishAt }: PublishRecord, visibility: YouTubeVisibility) {
  const isPublic = visibility === "public"
  return {
    title: isPublic ? "Make the scheduled video public now?" : "Take the video off its schedule?",
    body: `"${title}" is on YouTube with this cut, and waits for ${labelOf(publishAt)}. It becomes ${visibility} at once and keeps its link: nothing is uploaded again.`,
    confirm: isPublic ? "Make Public" : `Make ${visibility === "unlisted" ? "Unlisted" : "Private"}`,
  }
}

function beside({ title, publishAt, account }: PublishRecord) {
  return {
    title: "Publish beside the scheduled video?",
    body: `"${title}" waits for ${labelOf(publishAt)} on the channel "${account.name}", which is not the connected one. Pelmor can't delete it there, so both videos go out.`,
    confirm: "Publish Both",
  }
}

const labelOf = (publishAt = "") => scheduleLabel(Date.parse(publishAt))

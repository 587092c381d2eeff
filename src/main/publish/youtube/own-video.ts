import { isDeepStrictEqual } from "node:util"
import { type YouTubeDraft, youtubeVideoResource } from "../../../shared/publish/draft"
import type { OwnVideo } from "../queue/job"
import type { VideoState, YouTubeApi } from "./api"

// All that the app takes away or changes on a channel goes through here. A video is the app's own if the answer to its own
// upload named it. Still, a person may have made something of it since, in YouTube's own pages: so each act looks first,
// and what they made public, unlisted or scheduled stays.

/** How the app left a video. */
export type Standing = Pick<OwnVideo, "privacy"> & { publishAt?: string | null }

export const standingOf = ({ privacy, keptPublishAt, details }: OwnVideo): Standing => ({
  privacy,
  publishAt: keptPublishAt === undefined && details.visibility === "scheduled" ? details.publishAt : keptPublishAt,
})

/** Whether a video is seen, or will be, by somebody's choice of later. */
export function isTakenOver(video: VideoState, left: Standing): boolean {
  if (video.privacy === "private" && !video.publishAt) return false
  return video.privacy !== left.privacy || momentOf(video.publishAt) !== momentOf(left.publishAt)
}

const momentOf = (at: string | null | undefined) => (at ? Date.parse(at) : undefined)

/** How somebody else left it, as a part of a sentence. */
export const standsAs = (video: VideoState) => (isWaiting(video) ? "scheduled" : (video.privacy ?? "private"))

/** Whether it waits for its time. The service says so, and not this computer's clock. */
export const isWaiting = ({ privacy, publishAt }: VideoState) => privacy === "private" && Boolean(publishAt)

/** Deletes it if it may go. Gives how it stands where it stays. */
export async function removeVideo(
  api: YouTubeApi,
  postId: string,
  mayGo: (video: VideoState) => boolean,
): Promise<VideoState | undefined> {
  const video = await api.video(postId)
  if (video && !mayGo(video)) return video
  if (video) await api.deleteVideo(postId)
  return undefined
}

/**
 * Tells the service what the person changed here, and nothing else. Gives how it stands where who sees it was left as it
 * is.
 */
export async function changeDetails(
  api: YouTubeApi,
  own: OwnVideo,
  wanted: YouTubeDraft,
): Promise<VideoState | undefined> {
  const [before, after] = [own.details, wanted].map(youtubeVideoResource) as [Resource, Resource]
  const { privacyStatus, publishAt, ...status } = changed(before.status, after.status)
  const isSeenOtherwise = privacyStatus !== undefined || before.status.publishAt !== after.status.publishAt
  const now = isSeenOtherwise ? await api.video(own.postId) : undefined
  const isSo =
    now?.privacy === after.status.privacyStatus && momentOf(now.publishAt) === momentOf(after.status.publishAt)
  const stays = now && !isSo && isTakenOver(now, standingOf(own)) ? now : undefined
  const seen = { privacyStatus: after.status.privacyStatus, publishAt: after.status.publishAt }
  const isSent = isSeenOtherwise && !isSo && !stays
  await api.change(own.postId, changed(before.snippet, after.snippet), { ...status, ...(isSent && seen) })
  return stays
}

type Resource = ReturnType<typeof youtubeVideoResource>

/** The fields of `after` that say something else than before. */
function changed<Fields extends object>(before: Fields, after: Fields): Partial<Fields> {
  const isNews = ([key, value]: [string, unknown]) => !isDeepStrictEqual(value, before[key as keyof Fields])
  return Object.fromEntries(Object.entries(after).filter(isNews)) as Partial<Fields>
}

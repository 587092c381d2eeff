import { isRecord } from "../is-record"

// What a scene's video is published with, as the form, the project's package.json and agents write it.

export type Platform = "youtube"

export const PLATFORM_LABELS: Record<Platform, string> = { youtube: "YouTube" }

const PRIVACIES = ["private", "unlisted", "public"] as const
export type YouTubePrivacy = (typeof PRIVACIES)[number]
/** "scheduled" goes public at a time of its own. */
export type YouTubeVisibility = YouTubePrivacy | "scheduled"

export interface YouTubeDraft {
  title: string
  description: string
  tags: string[]
  categoryId: string
  visibility: YouTubeVisibility
  /** Of drafts from before schedules came from the project's plan, whose date wins. */
  publishAt?: string
  playlistId?: string
  /** An image: relative to the project where it lies in there. */
  thumbnail?: string
  madeForKids: boolean
  /** The person chose to publish now, whatever date the project has. */
  publishNow?: true
}

export const DEFAULT_YOUTUBE_DRAFT: YouTubeDraft = {
  title: "",
  description: "",
  tags: [],
  categoryId: "22",
  visibility: "private",
  madeForKids: false,
}

/** Reads anything; what can't be used becomes what it is without being asked for. */
export function readYouTubeDraft(raw: unknown): YouTubeDraft {
  const given = isRecord(raw) ? raw : {}
  const text = (value: unknown) => (typeof value === "string" ? value : "")
  const { categoryId, visibility, tags } = given
  const optional = (name: "publishAt" | "playlistId" | "thumbnail") => {
    const value = text(given[name])
    return value ? { [name]: value } : {}
  }
  return {
    title: text(given.title),
    description: text(given.description),
    tags: Array.isArray(tags) ? parseTags(tags.filter((tag) => typeof tag === "string").join(",")) : [],
    categoryId: typeof categoryId === "string" && /^\d+$/.test(categoryId) ? categoryId : "22",
    visibility: isVisibility(visibility) ? visibility : "private",
    ...optional("publishAt"),
    ...optional("playlistId"),
    ...optional("thumbnail"),
    madeForKids: given.madeForKids === true,
    ...(given.publishNow === true && { publishNow: true }),
  }
}

const isVisibility = (value: unknown): value is YouTubeVisibility =>
  value === "scheduled" || PRIVACIES.some((privacy) => privacy === value)

/** Tags as they are typed: in one line, with commas. Each counts once, whatever its case. */
export function parseTags(line: string): string[] {
  const tags = new Map<string, string>()
  for (const piece of line.split(",")) {
    const tag = piece.trim().replace(/^#+/, "").replace(/\s+/g, " ")
    if (tag && !tags.has(tag.toLowerCase())) tags.set(tag.toLowerCase(), tag)
  }
  return [...tags.values()]
}

/** The same video as the service takes it. A scheduled one stays private until its time. */
export function youtubeVideoResource({
  title,
  description,
  tags,
  categoryId,
  visibility,
  publishAt,
  madeForKids,
}: YouTubeDraft) {
  const isScheduled = visibility === "scheduled"
  return {
    snippet: { title: title.trim(), description, tags, categoryId },
    status: {
      privacyStatus: isScheduled ? "private" : visibility,
      ...(isScheduled && publishAt && { publishAt: new Date(publishAt).toISOString() }),
      selfDeclaredMadeForKids: madeForKids,
      embeddable: true,
    },
  }
}

const PRIVACY_LABELS: Record<string, string> = { public: "Public", unlisted: "Unlisted", private: "Private" }

/** Why a video is less public than was asked for; nothing where it isn't. */
export function privacyNote(asked: YouTubeVisibility, applied: string | undefined): string | undefined {
  const wanted = asked === "scheduled" ? "private" : asked
  if (!applied || applied === wanted) return undefined
  const [is, not] = [applied, wanted].map((privacy) => PRIVACY_LABELS[privacy] ?? privacy)
  if (applied !== "private") return `YouTube made this video ${is}, not ${not} as asked.`
  return `YouTube made this video Private, not ${not} as asked. YouTube keeps videos uploaded through apps it has not audited yet private, and Pelmor's audit is under way. You can change it in YouTube Studio if YouTube allows it.`
}

/*
 * Judges a YouTube upload in separate passes over the form's draft, the facts of the video file
 * and the thumbnail. Each pass returns a list of problems, empty when it finds nothing, and
 * neither throws nor changes its input. The limits come from one shared table, and a problem's
 * level tells callers whether it blocks publishing. The current time is handed in, so the same
 * input gives the same findings.
 */
import { round } from "../numbers"
import type { YouTubeDraft } from "./draft"
import { scheduleLabel } from "./schedule"

// What the service takes, told before any byte is sent: the form asks while people type, and the app once more with the
// real file.

export interface MediaFacts {
  /** Bytes. */
  size: number
  /** Seconds; absent when nothing tells. */
  duration?: number
  /**
   * Either may be absent, and isShort then answers false.
   */
  width?: number
  height?: number
  /** The file's ending, in lower case. */
  container: string
  hasVideo: boolean
  hasAudio: boolean
  /** What is wrong with a file that doesn't play to its end, in sentences. */
  damage?: string
}

export interface Problem {
  /** The field of the form that it is about. */
  field: "title" | "description" | "tags" | "publishAt" | "categoryId" | "file" | "thumbnail"
  /** An error stops a publish; a warning is only shown. */
  level: "error" | "warning"
  message: string
}

/**
 * Some messages below spell out 256 GB, 12 hours, 15 minutes and 2 MB as plain text, so a changed
 * limit needs its sentence changed too.
 */
export const YOUTUBE = {
  titleMax: 100,
  descriptionMaxBytes: 5000,
  tagsMax: 500,
  maxBytes: 256 * 1024 ** 3,
  maxSeconds: 43_200,
  /** Longer videos need a channel that is verified by phone. */
  unverifiedMaxSeconds: 900,
  shortMaxSeconds: 180,
  thumbnailMaxBytes: 2 * 1024 ** 2,
  thumbnailTypes: ["jpg", "jpeg", "png"],
  containers: ["mp4", "m4v", "mov", "webm", "mkv", "avi", "wmv", "flv", "3gp", "mpg", "mpeg"],
  /** Until then the sign-in page warns of the app, and people are told beforehand. */
  googleVerified: false,
  verifyPhone: "https://www.youtube.com/verify",
}

/** Names that serve until the channel's own list is there. */
export const YOUTUBE_CATEGORIES = [
  { id: "1", title: "Film & Animation" },
  { id: "2", title: "Autos & Vehicles" },
  { id: "10", title: "Music" },
  { id: "15", title: "Pets & Animals" },
  { id: "17", title: "Sports" },
  { id: "19", title: "Travel & Events" },
  { id: "20", title: "Gaming" },
  { id: "22", title: "People & Blogs" },
  { id: "23", title: "Comedy" },
  { id: "24", title: "Entertainment" },
  { id: "25", title: "News & Politics" },
  { id: "26", title: "Howto & Style" },
  { id: "27", title: "Education" },
  { id: "28", title: "Science & Technology" },
  { id: "29", title: "Nonprofits & Activism" },
]

export const errors = (problems: readonly Problem[]) => problems.filter(({ level }) => level === "error")

const error = (field: Problem["field"], message: string): Problem => ({ field, level: "error", message })

/** All tags together as the service counts them: those with a space get quotes. */
export function youtubeTagsLength(tags: readonly string[]): number {
  // The sum starts with one separator between neighbours: "travel" and "new york" make 6 + (8 + 2)
  // + 1 = 17. Without Math.max an empty list would count as -1.
  const lengths = tags.map((tag) => tag.length + (tag.includes(" ") ? 2 : 0))
  return lengths.reduce((sum, length) => sum + length, Math.max(0, tags.length - 1))
}

export function isShort({ duration, width, height }: Pick<MediaFacts, "duration" | "width" | "height">): boolean {
  // A square picture counts, and so does a length of exactly 180 seconds. An unknown or zero
  // measure rules it out.
  return !!width && !!height && height >= width && duration !== undefined && duration <= YOUTUBE.shortMaxSeconds
}

/**
 * Goes through the whole draft rather than stopping at the first fault, so one field can have
 * several problems. `now` is in milliseconds since 1970, to be comparable with Date.parse.
 */
export function checkYouTubeDraft(draft: YouTubeDraft, now: number): Problem[] {
  const problems: Problem[] = []
  const refuse = (field: Problem["field"], message: string) => problems.push(error(field, message))
  const hasBrackets = (text: string) => /[<>]/.test(text)
  const title = draft.title.trim()
  // Spreading counts code points, so an emoji that takes two units in `length` counts once.
  const characters = [...title].length
  if (!title) refuse("title", "Give the video a title.")
  else if (characters > YOUTUBE.titleMax) {
    refuse("title", `The title is ${characters} characters; YouTube takes ${YOUTUBE.titleMax}. Shorten it.`)
  }
  // Stands apart from the length check, so a title that is too long and has a bracket gets both
  // messages.
  if (hasBrackets(title)) refuse("title", "YouTube does not take < or > in a title. Remove them.")

  // The limit is in UTF-8 bytes, not characters: 2,501 times "é" is 5,002 bytes and too long.
  const bytes = new TextEncoder().encode(draft.description).length
  if (bytes > YOUTUBE.descriptionMaxBytes) {
    const most = YOUTUBE.descriptionMaxBytes
    refuse("description", `The description is ${bytes} bytes; YouTube takes ${most}. Shorten it.`)
  }
  if (hasBrackets(draft.description)) {
    refuse("description", "YouTube does not take < or > in a description. Remove them.")
  }

  const tags = youtubeTagsLength(draft.tags)
  if (tags > YOUTUBE.tagsMax) {
    refuse("tags", `The tags add up to ${tags} characters; YouTube takes ${YOUTUBE.tagsMax}. Remove some.`)
  }
  if (draft.tags.some(hasBrackets)) refuse("tags", "YouTube does not take < or > in tags. Remove them.")

  if (draft.visibility === "scheduled") {
    // A missing date becomes an empty text, which parses to NaN and so asks for a date like an
    // unreadable one.
    const at = Date.parse(draft.publishAt ?? "")
    // The moment must lie more than 60 seconds ahead; exactly 60 is still refused.
    if (Number.isNaN(at)) refuse("publishAt", "Pick the date and time the video goes public.")
    else if (at <= now + 60_000) {
      refuse("publishAt", `${scheduleLabel(at)} has passed. Pick a later time, or choose Publish now.`)
    }
  }
  // Takes any id made of digits, whether or not the list above has it, since a channel's own list
  // can replace that one. An empty id fails.
  if (!/^\d+$/.test(draft.categoryId)) refuse("categoryId", "Pick a category.")
  return problems
}

/**
 * Damage or a missing picture is returned alone, because advice on size or length would be beside
 * the point. The remaining checks add up.
 */
export function checkYouTubeFile({ size, duration, container, hasVideo, damage }: MediaFacts): Problem[] {
  if (damage) return [error("file", `This file can't be published as it is. ${damage}`)]
  if (!hasVideo) {
    const advice = "Export it with video, as MP4 for example."
    return [error("file", `This file has no picture, and YouTube takes videos only. ${advice}`)]
  }
  const problems: Problem[] = []
  const refuse = (message: string) => problems.push(error("file", message))
  // Compared exactly, so the ending has to come in lower case and without its dot.
  if (!YOUTUBE.containers.includes(container)) {
    refuse(`YouTube does not take .${container} files. Export it as MP4, MOV or WebM.`)
  }
  if (size <= 0) refuse("The file is empty. Export it again.")
  if (size > YOUTUBE.maxBytes) {
    refuse("The file is larger than 256 GB, YouTube's limit. Export it at a lower bitrate.")
  }
  // The longest limit is tested first, so a file gets at most one remark on its length. Exactly
  // 43,200 seconds gets only the warning, and exactly 900 gets none.
  if (duration === undefined) {
    refuse("Pelmor could not read how long this file is, so YouTube would likely refuse it. Export it again.")
  } else if (duration > YOUTUBE.maxSeconds) {
    refuse(`The video is ${lengthOf(duration)} long; YouTube takes 12 hours. Export a shorter range.`)
  } else if (duration > YOUTUBE.unverifiedMaxSeconds) {
    const message = `The video is ${lengthOf(duration)} long. YouTube takes videos over 15 minutes only from channels verified by phone (${YOUTUBE.verifyPhone}).`
    // Pushed directly because `refuse` makes errors, and a verified channel must still be able to
    // publish.
    problems.push({ field: "file", level: "warning", message })
  }
  return problems
}

/**
 * 45,000 seconds read "12.5 hours" and 960 read "16 minutes".
 */
const lengthOf = (seconds: number) =>
  seconds >= 3600 ? `${round(seconds / 3600, 1)} hours` : `${Math.round(seconds / 60)} minutes`

/**
 * Type and size are judged independently, so an image can fail on both; one of exactly 2,097,152
 * bytes passes.
 */
export function checkYouTubeThumbnail({ size, container }: Pick<MediaFacts, "size" | "container">): Problem[] {
  return [
    ...(YOUTUBE.thumbnailTypes.includes(container)
      ? []
      : [error("thumbnail", "YouTube takes a JPG or PNG thumbnail. Choose another image.")]),
    ...(size <= YOUTUBE.thumbnailMaxBytes
      ? []
      : [
          error(
            "thumbnail",
            "The thumbnail is larger than 2 MB, YouTube's limit. Choose a smaller image, or use a frame.",
          ),
        ]),
  ]
}

import type { Plan } from "../plan/plan"
import { DEFAULT_PUBLISH_TIME, validPublishAt, validTime } from "../plan/publish-date"
import type { Platform, YouTubeDraft, YouTubeVisibility } from "./draft"

// When a video goes out: at the project's own date, unless the person chose now.

export interface Schedule {
  mode: "now" | "scheduled"
  /** Milliseconds. */
  at?: number
  /** Where the time stands: in the project's plan, or in an older draft. */
  from?: "plan" | "draft"
  /** The plan names a day only. */
  dateOnly?: boolean
}

/** What went out, as far as schedules go by it. */
export interface ScheduledRecord {
  platform: Platform
  postId: string
  sceneId?: string
  /** What was asked for. */
  visibility: YouTubeVisibility
  /** What the platform applied. */
  privacy?: string
  publishAt?: string
  status: "processing" | "processed" | "failed" | "deleted"
  /** It is the video of the project that this one is a copy of. */
  isOfOriginal?: boolean
}

/** A moment on this machine's clock, with its offset: "2026-11-12T18:00:00+05:30". */
export function localIso(moment: number | Date): string {
  const date = new Date(moment)
  const two = (value: number) => String(value).padStart(2, "0")
  const offset = -date.getTimezoneOffset()
  const [hours, minutes] = [Math.floor(Math.abs(offset) / 60), Math.abs(offset) % 60]
  const day = `${String(date.getFullYear()).padStart(4, "0")}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
  const time = `${two(date.getHours())}:${two(date.getMinutes())}:00`
  return `${day}T${time}${offset < 0 ? "-" : "+"}${two(hours)}:${two(minutes)}`
}

/** When this machine's clock shows a time on a day. */
export const localAt = (day: string, time: string) => new Date(`${day}T${time}:00`).getTime()

/** When a plan's date goes out; a day alone does so at its workspace's time. */
export function publishInstant(publishAt: string | undefined, time = DEFAULT_PUBLISH_TIME): number | undefined {
  if (!validPublishAt(publishAt)) return undefined
  if (publishAt.includes("T")) return Date.parse(publishAt)
  return localAt(publishAt, validTime(time) ? time : DEFAULT_PUBLISH_TIME)
}

export function scheduleLabel(moment: number, locale?: string): string {
  return new Intl.DateTimeFormat(locale, {
    ...{ weekday: "short", day: "numeric", month: "short", year: "numeric" },
    ...{ hour: "numeric", minute: "2-digit", timeZoneName: "short" },
  }).format(moment)
}

export function resolveSchedule(draft: YouTubeDraft, plan?: Plan, time?: string, now = Date.now()): Schedule {
  // The date of a published project tells when it went out.
  if (draft.publishNow || plan?.stage === "published") return { mode: "now" }
  const planned = publishInstant(plan?.publishAt, time)
  // One that has passed is still what was planned: the checks name it.
  if (planned !== undefined) {
    return { mode: "scheduled", at: planned, from: "plan", dateOnly: !plan!.publishAt!.includes("T") }
  }
  const own = draft.visibility === "scheduled" ? Date.parse(draft.publishAt ?? "") : Number.NaN
  return own > now ? { mode: "scheduled", at: own, from: "draft", dateOnly: false } : { mode: "now" }
}

/** The draft that goes out. A schedule that falls away never makes a video public at once. */
export function effectiveDraft(draft: YouTubeDraft, plan?: Plan, time?: string, now = Date.now()): YouTubeDraft {
  const { publishNow: _, publishAt: __, ...rest } = draft
  const { mode, at } = resolveSchedule(draft, plan, time, now)
  if (mode === "scheduled") {
    return { ...rest, visibility: "scheduled", ...(at !== undefined && { publishAt: localIso(at) }) }
  }
  return { ...rest, visibility: rest.visibility === "scheduled" ? "private" : rest.visibility }
}

/** The newest video that the platform still holds back until its time. */
export const waitingVideo = <Record extends ScheduledRecord>(
  records: readonly Record[],
  now: number,
  sceneId?: string,
): Record | undefined => heldVideos(records, sceneId).find(({ publishAt = "" }) => Date.parse(publishAt) > now)

/** The same, whatever this computer's clock says: as long as nobody has heard that it went public. */
export const heldVideo = <Record extends ScheduledRecord>(records: readonly Record[], sceneId?: string) =>
  heldVideos(records, sceneId).at(0)

/** All of them, the newest first: one whose replacement failed halfway waits beside that. */
export const heldVideos = <Record extends ScheduledRecord>(records: readonly Record[], sceneId?: string): Record[] =>
  records
    .filter(
      (record) =>
        isScheduled(record) &&
        (!sceneId || !record.sceneId || record.sceneId === sceneId) &&
        !Number.isNaN(Date.parse(record.publishAt ?? "")),
    )
    .reverse()

/** A scheduled video of this project that nobody has seen public yet. */
export function isScheduled({ platform, visibility, status, privacy, isOfOriginal }: ScheduledRecord): boolean {
  const stands = status === "processing" || status === "processed"
  return platform === "youtube" && visibility === "scheduled" && stands && privacy !== "public" && !isOfOriginal
}

/** A video of this project that everybody sees. */
export const isOut = ({
  privacy,
  status,
  isOfOriginal,
}: Pick<ScheduledRecord, "privacy" | "status" | "isOfOriginal">) =>
  privacy === "public" && status !== "deleted" && !isOfOriginal

import type { Platform, YouTubeDraft, YouTubeVisibility } from "./draft"

/** In a project's folder: what went out of it. No version of the film takes that back, and no undo. */
export const RECORDS_FILE = "publish.json"

/** What a project published, and where. */
export interface PublishRecord {
  /** "youtube:" and the video's id. */
  id: string
  platform: Platform
  account: { id: string; name: string }
  postId: string
  url: string
  title: string
  /** The uploaded file; path and size tell the same cut again. */
  file: string
  size: number
  sceneId?: string
  visibility: YouTubeVisibility
  privacy?: string
  /** When a scheduled video goes public, as the platform keeps it. */
  publishAt?: string
  playlistId?: string
  publishedAt: string
  status: "processing" | "processed" | "failed" | "deleted"
  note?: string
  /** It is the video of the project that this one is a copy of, which alone moves and replaces it. */
  isOfOriginal?: boolean
}

export type PublishState =
  "queued" | "exporting" | "uploading" | "finishing" | "processing" | "done" | "failed" | "canceled"

/** A publish as windows see it. */
export interface PublishJobView {
  id: string
  platform: Platform
  projectId: string
  sceneId?: string
  file: string
  /** The export that it waits for. */
  exportJobId?: string
  title: string
  draft: YouTubeDraft
  account: { id: string; name: string }
  state: PublishState
  /** From 0 to 1, within its state. */
  progress: number
  /** Bytes that the platform has. */
  sent?: number
  size?: number
  startedAt: number
  endedAt?: number
  error?: string
  /** The section of the publishing guide that helps. */
  help?: string
  /** A passing line. */
  status?: string
  notes: string[]
  postId?: string
  url?: string
  privacy?: string
  cancelling?: boolean
  /** Its project isn't on the list any more, so no page shows it. */
  isOffList?: boolean
  /** The waiting videos whose place it takes. */
  replaces?: PublishRecord[]
  /** The time that the platform kept; null when it dropped it. */
  keptPublishAt?: string | null
}

export const hasEnded = ({ state }: Pick<PublishJobView, "state">) =>
  state === "done" || state === "failed" || state === "canceled"
